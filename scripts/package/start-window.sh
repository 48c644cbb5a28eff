#!/bin/sh
# Starts the program, or its back end when a command follows: `orvik` and `orvik create workspace`.
resources=${0%/*}
case ${1-} in
  '' | --open-workspace | --open-workspace=* | --script | --script=*) ;;
  *) exec "$resources/HELPERS/orvik" "$@" ;;
esac
unset NODE_OPTIONS
# A terminal can stand in a folder that is gone.
[ . -ef "$PWD" ] || cd /
# What Node has compiled once is kept with the person's other caches.
[ -z "$HOME" ] || export NODE_COMPILE_CACHE="${XDG_CACHE_HOME:-$HOME/.cache}/orvik"
exec "$resources/app/node" --no-warnings "$resources/app/programs/host/main.mjs" "$@"
