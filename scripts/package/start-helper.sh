#!/bin/sh
# Starts with the program's own Node, whatever Node and settings the caller has.
app=${0%/*}/../../app
unset NODE_OPTIONS NODE_DEBUG NODE_DEBUG_NATIVE NODE_V8_COVERAGE NODE_EXTRA_CA_CERTS
[ -z "$HOME" ] || export NODE_COMPILE_CACHE="${XDG_CACHE_HOME:-$HOME/.cache}/orvik"
exec "$app/node" --no-warnings --min-semi-space-size=3 --max-semi-space-size=3 --no-parallel-scavenge "$app/programs/MAIN" "$@"
