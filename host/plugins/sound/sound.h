#pragma once

class QAudioFormat;

void answerRecording();
void answerPlaying();

// 16-bit samples, the one kind that is recorded and played.
QAudioFormat samplesOf(int sampleRate, int channels);
