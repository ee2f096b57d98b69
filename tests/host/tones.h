#pragma once

#include <algorithm>
#include <cmath>
#include <QByteArray>

// 16-bit samples on one channel.

inline QByteArray tone(int frequency, int sampleRate, double seconds) {
    QByteArray samples(int(sampleRate * seconds) * 2, 0);
    auto* sample = reinterpret_cast<qint16*>(samples.data());
    for (int i = 0; i < samples.size() / 2; ++i) sample[i] = 10'000 * std::sin(2 * M_PI * frequency * i / sampleRate);
    return samples;
}

// By the usual length of a wave: a busy computer may leave a gap or two.
inline double frequencyOf(const QByteArray& samples, int sampleRate) {
    const auto* sample = reinterpret_cast<const qint16*>(samples.data());
    std::vector<int> lengths;
    for (int i = 1, last = 0; i < samples.size() / 2; ++i)
        if (sample[i - 1] < 0 && sample[i] >= 0) lengths.push_back(i - std::exchange(last, i));
    if (lengths.empty()) return 0;
    std::ranges::sort(lengths);
    return double(sampleRate) / lengths[lengths.size() / 2];
}
