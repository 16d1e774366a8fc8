#!/bin/sh
# Makes the Debian package, unpacks it where nothing else lies, and lets what came out open a presentation.
set -eu
build=$1
out=$build/package
rm -rf "$out"
mkdir -p "$out/root" "$out/home/run"
chmod 700 "$out/home/run"
cpack --config "$build/CPackConfig.cmake" -B "$out" > "$out/log" 2>&1 || { cat "$out/log"; exit 1; }
dpkg-deb -x "$out"/vyn_*.deb "$out/root"
dpkg-deb -f "$out"/vyn_*.deb Depends | grep -q libqt5widgets5 || { echo "The package doesn't say what it needs"; exit 1; }
if grep -rlF "$build" "$out/root" | head -n 3 | grep .; then echo "These files lead back to the build folder"; exit 1; fi
deck=$out/root/usr/share/vyn/templates/vyn/Designs/Harbour.potx
env -i PATH=/usr/bin:/bin HOME="$out/home" XDG_RUNTIME_DIR="$out/home/run" LSAN_OPTIONS="${LSAN_OPTIONS-}" \
    "$out/root/usr/bin/vyn-thumbnailer" "$deck" "$out/preview.png" 256
file=$(od -An -c -N4 "$out/preview.png")
[ "$file" = " 211   P   N   G" ] || { echo "No preview of $deck"; exit 1; }
rm -rf "$out/root" "$out/_CPack_Packages"
