#include "host/plugins/sound/devices.h"

#include <windows.h>

#include <audioclient.h>
#include <mmdeviceapi.h>

#include <QAudioDevice>

#include "host/windows/com.h"

void prepareDevices() {}

// Windows mixes sound in a format of its own. Qt tells another, the same for every loudspeaker.
QAudioFormat formatOf(const QAudioDevice& loudspeaker) {
    const std::wstring name = QString::fromUtf8(loudspeaker.id()).toStdWString();
    const auto all = made<IMMDeviceEnumerator>([](auto** made) {
        return CoCreateInstance(__uuidof(MMDeviceEnumerator), nullptr, CLSCTX_ALL, IID_PPV_ARGS(made));
    });
    const auto device = made<IMMDevice>([&](auto** made) { return all->GetDevice(name.c_str(), made); });
    const auto client = made<IAudioClient>([&](auto** made) {
        return device->Activate(__uuidof(IAudioClient), CLSCTX_ALL, nullptr, reinterpret_cast<void**>(made));
    });
    WAVEFORMATEX* mixed = nullptr;
    check(client->GetMixFormat(&mixed));
    QAudioFormat format;
    format.setSampleRate(int(mixed->nSamplesPerSec));
    format.setChannelCount(mixed->nChannels);
    format.setSampleFormat(QAudioFormat::Float);
    CoTaskMemFree(mixed);
    return format;
}
