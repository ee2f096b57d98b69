#pragma once

#include "app/core/api_client.h"
#include "app/records/assistant.h"

// The assistant of the service, who listens and speaks.

extern const Loader<bool> assistantAvailableProvider;  // not every shop has her

// Recorded speech for the assistant: 16-bit samples, 16 000 a second. Less than a moment of it is no speech.
bool isSpeech(const QByteArray& samples);

// --- They fail with ApiException, or with JsonFailure when the answer can't be read.

Task<ReponseAssistant> askAloud(Providers providers, QByteArray samples);
Task<ReponseAssistant> askFor(Providers providers, QString intent);  // one of the questions she knows
Task<ChampEntendu> askForField(Providers providers, QByteArray samples, QString expected);
Task<QByteArray> fetchVoice(Providers providers, QString voice);
