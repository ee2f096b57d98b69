# Sourced by what builds for Windows. The first run on a machine builds the libraries, outside the checkout.
source .ci/prepare.sh
packages+=(g++-mingw-w64-x86-64-posix dpkg-dev wine wine64 curl jq)
install_missing

recipe=$(cat .ci/windows/{CMakeLists.txt,fetch_source.sh,toolchain.cmake} <(dpkg-query -W qt6-base-dev) | sha256sum)
export TOLVI_WINDOWS=${XDG_CACHE_HOME:-$HOME/.cache}/tolvi-windows-${recipe:0:12}

build_libraries() {
  echo "Building Qt and the sound libraries for Windows, once on this machine: 90 minutes of a processor's time."
  if cmake -G Ninja -S .ci/windows -B "$TOLVI_WINDOWS" >/dev/null &&
    cmake --build "$TOLVI_WINDOWS" --parallel 1; then  # each library uses all processors
    rm -r "$TOLVI_WINDOWS/build"
    touch "$TOLVI_WINDOWS/done"
  else
    echo "The libraries for Windows could not be built. Every step's words are in $TOLVI_WINDOWS/logs" >&2
    exit 1
  fi
}
if [ ! -e "$TOLVI_WINDOWS/done" ]; then
  mkdir -p "$TOLVI_WINDOWS"
  exec 9>"$TOLVI_WINDOWS/lock"
  flock 9  # another copy of the project may be at it
  [ -e "$TOLVI_WINDOWS/done" ] || build_libraries
  exec 9>&-
fi

# Windows programs of the build run under Wine, where the user's folders are its own. File names have accents.
export LC_ALL=C.UTF-8
export WINEPREFIX=$PWD/build/windows/wine WINEDEBUG=-all WINEDLLOVERRIDES=mscoree,mshtml=
WINEPATH=$(printf 'Z:%s;' "$PWD"/build/windows{,/data} \
  "$TOLVI_WINDOWS"/{root/bin,sysroot/{lib/gcc/x86_64-w64-mingw32/12,x86_64-w64-mingw32/lib}})
export WINEPATH
if [ ! -e "$WINEPREFIX/ready" ]; then
  mkdir -p "$WINEPREFIX"
  wineboot --init >/dev/null 2>&1
  find "$WINEPREFIX/drive_c/users" -type l -delete -exec mkdir {} \;  # they led to this user's
  touch "$WINEPREFIX/ready"
fi
