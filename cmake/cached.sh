#!/bin/sh
# Compiles through the compiler's cache, which serves every checkout of this machine.
CCACHE_BASEDIR=$(cd "$(dirname "$0")/.." && pwd)
export CCACHE_BASEDIR CCACHE_NOHASHDIR=1 CCACHE_INODECACHE=1 CCACHE_DEPEND=1 CCACHE_MAXSIZE=10G
export CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime CCACHE_PCH_EXTSUM=1

case "$*" in
*' c++-header '*) ;;
*) exec ccache "$@" ;;
esac

# The precompiled header names the files of its own checkout, so that each makes one. The cache knows those that are
# alike by a sum over all that they were made of.
"$@" || exit
while [ $# -gt 1 ]; do
    case $1 in
    -o) header=$2 ;;
    -MF) parts=$2 ;;
    esac
    shift
done
sed 's/^[^ ]*://; s/\\$//' "$parts" | xargs cat | sha256sum >"$header.sum"
