#!/usr/bin/env bash
# A sound server that listens at SOCKET, for PULSE_SERVER=unix:SOCKET. What its loudspeaker plays, its microphone hears.
exec pulseaudio -n --use-pid-file=no --exit-idle-time=-1 \
  --load="module-native-protocol-unix auth-anonymous=1 socket=$1" \
  --load="module-null-sink sink_name=loudspeaker format=float32le rate=48000" \
  --load="module-remap-source source_name=microphone master=loudspeaker.monitor"
