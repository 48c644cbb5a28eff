#!/bin/sh
exec "$(cd "$(dirname "$0")/../Resources" && pwd)/start" "$@"
