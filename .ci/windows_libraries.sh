#!/usr/bin/env bash
# Fills FOLDER with what the program stands on under Windows, built from Debian's sources: Qt, the sound codecs of
# FFmpeg, and SoundTouch. .ci/windows.sh runs it when the folder isn't there.
set -euo pipefail
tools=$(cd "$(dirname "$0")" && pwd)
export TOLVI_WINDOWS=$1
root=$1/root mingw=/usr/x86_64-w64-mingw32
rm -rf "$1"
mkdir -p "$1"/{sources,names} "$1/sysroot/lib/gcc/x86_64-w64-mingw32" "$root"/{include,lib/cmake/{QCoro6,nlohmann_json,Qt6ShaderTools}}
cd "$1"

sed 's/^Types:.*/Types: deb-src/' /etc/apt/sources.list.d/debian.sources >/etc/apt/sources.list.d/debian-src.sources
apt-get update -q
(cd sources && apt-get source -q qt6-base qt6-multimedia qt6-imageformats ffmpeg soundtouch)

# The compiler finds GCC's libraries by a version that is a number, and headers by names that Windows writes in any case.
ln -s /usr/lib/gcc/x86_64-w64-mingw32/*-posix sysroot/lib/gcc/x86_64-w64-mingw32/12
ln -s $mingw sysroot/x86_64-w64-mingw32
for header in Dbt Functiondiscoverykeys_devpkey InitGuid Mferror Mfidl Mfreadwrite Wmcodecdsp; do
  ln -s "$mingw/include/${header,,}.h" "names/$header.h"
done
ln -s "$root/include/QtCore/qurl.h" names/QUrl.h
export CPLUS_INCLUDE_PATH=$1/names

# Headers serve any system.
ln -s /usr/include/{nlohmann,qcoro6} "$root/include"
headers() {
  echo "add_library($1 INTERFACE IMPORTED)
set_target_properties($1 PROPERTIES INTERFACE_INCLUDE_DIRECTORIES \"$2\")"
}
headers nlohmann_json::nlohmann_json "$root/include" >"$root/lib/cmake/nlohmann_json/nlohmann_jsonConfig.cmake"
headers QCoro6::Core "$root/include/qcoro6;$root/include/qcoro6/qcoro" >"$root/lib/cmake/QCoro6/QCoro6Config.cmake"

# Stands for the Qt module that prepares what draws videos: sound needs none of it.
cat >"$root/lib/cmake/Qt6ShaderTools/Qt6ShaderToolsConfig.cmake" <<'STUB'
set(Qt6ShaderTools_FOUND TRUE)
function(qt_internal_add_shaders target name)
  set(nothing ${CMAKE_CURRENT_BINARY_DIR}/no_${name}.cpp)
  file(WRITE ${nothing} "int qInitResources_${name}() { return 0; }\n")
  target_sources(${target} PRIVATE ${nothing})
endfunction()
STUB

# make NAME OPTION...
make_library() {
  local name=$1 start=$SECONDS
  shift
  cmake -G Ninja -S sources/"$name"-*/ -B "build/$name" -DCMAKE_TOOLCHAIN_FILE="$tools/windows.cmake" \
    -DCMAKE_INSTALL_PREFIX="$root" -DCMAKE_BUILD_TYPE=Release -DBUILD_SHARED_LIBS=ON \
    -DQT_BUILD_TESTS=OFF -DQT_BUILD_EXAMPLES=OFF "$@" >"$name.log"
  cmake --build "build/$name" >>"$name.log" || { grep -A9 FAILED: "$name.log"; return 1; }
  cmake --install "build/$name" >>"$name.log"
  echo "$name: $((SECONDS - start)) s"
}
off() { printf -- '-DFEATURE_%s=OFF ' "$@"; }
make_library qt6-base $(off dbus direct2d1_1 icu opengl pkg_config sql system_zlib tabletevent vulkan xml) -DINPUT_opengl=no
make_library qt6-imageformats $(off jasper mng tiff)
make_library qt6-multimedia -DINPUT_ffmpeg=no -DINPUT_gstreamer=no \
  $(for name in MF MFCORE MFPLAT MFUUID PROPSYS; do echo "-DWMF_${name}_LIBRARY=$mingw/lib/lib${name,,}.a"; done)
make_library soundtouch -DSOUNDSTRETCH=OFF

start=$SECONDS
mkdir build/ffmpeg
(cd build/ffmpeg && {
  ../../sources/ffmpeg-*/configure --prefix="$root" --enable-cross-compile --target-os=mingw32 --arch=x86_64 \
    --cross-prefix=x86_64-w64-mingw32- --cc=x86_64-w64-mingw32-gcc-posix --enable-shared --disable-static \
    --disable-{programs,doc,autodetect,network,x86asm,debug,avdevice,avfilter,postproc,swscale,everything} \
    --enable-protocol=file --enable-demuxer=mov,wav,mp3,ogg,aac,matroska --enable-muxer=ipod --enable-encoder=aac \
    --enable-decoder=aac,mp3,opus,vorbis,flac,alac,amrnb,pcm_s16le,pcm_u8,pcm_s24le,pcm_f32le \
    --enable-parser=aac,mpegaudio,opus,vorbis
  make -j"$(nproc)" install
}) >ffmpeg.log
echo "ffmpeg: $((SECONDS - start)) s"

rm -r build sources
touch done
