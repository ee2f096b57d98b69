#pragma once

void answerRecording();
void answerPlaying();
