#!/bin/sh
# This file stays when an update takes the place of everything beside it. One that was cut off between its two steps is
# taken back here.
here=$(dirname -- "$(readlink -f -- "$0")")
[ -d "$here/resources" ] || mv "$here/resources.replaced" "$here/resources"
exec "$here/resources/start" "$@"
