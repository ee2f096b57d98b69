#!/usr/bin/env bash
# Builds the program for 64-bit Windows into build/windows/Tolvi and sees it start under Wine. What it stands on is built
# by the first run on a machine, as root, and kept outside the checkout.
source "$(dirname "$0")/prepare.sh"
packages+=(g++-mingw-w64-x86-64-posix wine wine64 xdotool dpkg-dev)
install_missing

recipe=$(cat .ci/windows_libraries.sh .ci/windows.cmake <(dpkg-query -W qt6-base-dev) | sha256sum | cut -c1-12)
export TOLVI_WINDOWS=${XDG_CACHE_HOME:-$HOME/.cache}/tolvi-windows-$recipe
[ -e "$TOLVI_WINDOWS/done" ] || .ci/windows_libraries.sh "$TOLVI_WINDOWS"
build windows

# The folder that is installed: the program with all that it loads and Windows doesn't have.
root=$TOLVI_WINDOWS/root folder=build/windows/Tolvi
rm -rf "$folder"
mkdir -p "$folder"/{data,translations}
cp build/windows/tolvi.exe "$folder/Tolvi.exe"
cp build/windows/data/*.so "$folder/data"
cp /usr/share/qt6/translations/qtbase_fr.qm "$folder/translations"
(cd "$root/plugins" && cp --parents platforms/qwindows.dll styles/*.dll tls/qschannelbackend.dll \
  imageformats/q{gif,ico,jpeg,webp}.dll multimedia/*.dll "$OLDPWD/$folder")
compiler=$(dirname "$(x86_64-w64-mingw32-g++-posix -print-libgcc-file-name)")
add_libraries() {
  local name place
  for name in $(x86_64-w64-mingw32-objdump -p "$1" | sed -n 's/.*DLL Name: //p'); do
    [ -e "$folder/$name" ] && continue
    for place in build/windows "$root/bin" "$compiler" /usr/x86_64-w64-mingw32/lib; do
      [ ! -e "$place/$name" ] || { cp "$place/$name" "$folder"; add_libraries "$place/$name"; break; }
    done
  done
}
for file in "$folder"/*.exe "$folder"/*/*.{dll,so}; do add_libraries "$file"; done
x86_64-w64-mingw32-strip --strip-unneeded "$folder"/*.{exe,dll} "$folder"/*/*.{dll,so}

# It shows its window, and ends well when that is closed.
export WINEPREFIX=$TOLVI_WINDOWS/wine WINEDEBUG=-all WINEDLLOVERRIDES=mscoree,mshtml=
mkdir -p "$WINEPREFIX"
wineserver --kill || true  # one that still runs draws on a screen that is gone
timeout 300 xvfb-run -a bash -c '
  wine "$1/Tolvi.exe" 2>/dev/null &
  window=$(xdotool search --sync --onlyvisible --name "^Tolvi$")
  xdotool windowfocus "$window" key alt+F4
  wait $!' _ "$folder"
echo "The program starts and ends under Wine."
