# Sourced by run, test, look and bench: installs what a fresh Debian 12 lacks and builds one preset.
set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/.."

packages=(
  clang-16 clang-format-16 lld-16 libclang-rt-16-dev cmake ninja-build ccache pkg-config
  qt6-base-dev qt6-multimedia-dev qt6-pdf-dev qt6-translations-l10n qt6-image-formats-plugins
  nlohmann-json3-dev qtkeychain-qt6-dev libsecret-1-0 libzxing-dev libgtest-dev libgmock-dev
  libavformat-dev libavcodec-dev libavutil-dev libswresample-dev libsoundtouch-dev
  libssl-dev openssl osslsigncode
  fonts-noto-color-emoji
  libxkbcommon-dev libxcb1-dev xvfb xauth dbus-daemon poppler-utils pulseaudio
)

install_missing() {
  local missing=()
  for package in "${packages[@]}"; do
    dpkg-query -W -f '${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
  done
  [ ${#missing[@]} -eq 0 ] && return
  local as_root=()
  [ "$(id -u)" -eq 0 ] || as_root=(sudo)
  echo "Installing: ${missing[*]}"
  "${as_root[@]}" apt-get update -q
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qy --no-install-recommends "${missing[@]}"
}

# Packages keep the old times of their files: nothing else tells that the headers within the precompiled one have
# changed, and the compiler refuses it then.
forget_old_headers() {
  local known="build/$1/packages" now
  now=$(dpkg-query -W -f '${Package} ${Version}\n' '*-dev')
  [ ! -f "$known" ] || [ "$now" = "$(<"$known")" ] || find "build/$1" -name '*.pch' -delete
  mkdir -p "build/$1"
  echo "$now" >"$known"
}

# build PRESET [TARGET...]
build() {
  local preset=$1 log
  shift
  install_missing
  forget_old_headers "$preset"
  log=$(mktemp)
  cmake --preset "$preset" >"$log" || { cat "$log"; return 1; }
  rm "$log"
  cmake --build --preset "$preset" ${*:+--target "$@"}
}
