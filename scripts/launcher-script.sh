#!/bin/sh
# Starts the program from wherever its AppImage is mounted.
exec "$(dirname "$(readlink -f "$0")")/mivra-desktop-bin" "$@"
