#include "host/plugins/sound/devices.h"

#include <windows.h>

#include <audioclient.h>
#include <mmdeviceapi.h>

#include <algorithm>

#include <QAudioDevice>
#include <QSettings>

#include "host/windows/com.h"

void prepareDevices() {}

// Microphones can be closed for the whole computer, for one user, and for programs from elsewhere than the store.
bool isMicrophoneOpen() {
    const QString consent =
        "\\Software\\Microsoft\\Windows\\CurrentVersion\\CapabilityAccessManager\\ConsentStore\\microphone";
    const QStringList settings{"HKEY_LOCAL_MACHINE" + consent, "HKEY_CURRENT_USER" + consent,
                               "HKEY_CURRENT_USER" + consent + "\\NonPackaged"};
    return std::ranges::none_of(settings, [](const QString& setting) {
        return QSettings{setting, QSettings::NativeFormat}.value("Value") == "Deny";
    });
}

// Asks Windows for the format in which it mixes sound. Qt tells the same one for every loudspeaker.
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
