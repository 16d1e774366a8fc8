#!/usr/bin/env bash
# Installs what is missing, configures when needed and builds: tools/build.sh [PRESET]
set -euo pipefail
cd "$(dirname "$0")/.."
preset=${1:-release}
log=$(mktemp)
trap 'rm -f "$log"' EXIT

have=$(dpkg-query -W -f '${Package} ${db:Status-Status}\n' 2>/dev/null | sed -n 's/ installed$//p')
missing=$(grep -vxF -f <(echo "$have") packages.txt || true)
if [ -n "$missing" ]; then
    echo "Installing:" $missing
    as_root=
    [ "$(id -u)" = 0 ] || as_root=sudo
    if ! { $as_root apt-get update -qq && DEBIAN_FRONTEND=noninteractive $as_root apt-get install -y --no-install-recommends $missing; } >"$log" 2>&1; then
        tail -n 5 "$log"
        echo "These packages could not be installed; install them by hand and start again:" $missing >&2
        exit 1
    fi
fi

# A copied folder brings a configuration that leads to the original.
grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$PWD" "build/$preset/CMakeCache.txt" || rm -f "build/$preset/CMakeCache.txt" "build/$preset/build.ninja"
[ -f "build/$preset/build.ninja" ] || cmake --preset "$preset" >"$log" || { cat "$log"; exit 1; }
# A compiler that was disturbed may have named no headers. No change of these would ever reach such an object, and programs with old and new ones crash.
(cd "build/$preset" && ninja -t deps | sed -n 's/: #deps 0,.*//p' | xargs -r rm -f)
ninja -C "build/$preset" ${JOBS:+-j "$JOBS"} --quiet
