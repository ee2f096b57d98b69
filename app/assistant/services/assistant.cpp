/*
 * Puts questions to the service's assistant: samples are wrapped as a WAVE file and posted in a
 * form, intents and expected fields go as form texts, and the answer's data is read into a record.
 * The posts count as outside the shop's data, so a question doesn't make the shop's pages load
 * again.
 */
#include "app/assistant/services/assistant.h"

#include <QDataStream>

#include "app/core/loading.h"

namespace {

constexpr Millis patience = 60s;  // the assistant takes time to answer
constexpr int samplesPerSecond = 16'000, sampleSize = 2;

QByteArray waveFile(const QByteArray& samples) {
    QByteArray head;
    QDataStream stream{&head, QDataStream::WriteOnly};
    stream.setByteOrder(QDataStream::LittleEndian);
    stream.writeRawData("RIFF", 4);
    // This size leaves out the 8 bytes up to its own end: 44 bytes of header less 8 are 36, so 32
    // 000 bytes of samples give 32 036.
    stream << quint32(samples.size() + 36);
    stream.writeRawData("WAVEfmt ", 8);
    stream << quint32{16} << quint16{1} << quint16{1};  // the length of what follows, plain samples, one channel
    stream << quint32{samplesPerSecond} << quint32{samplesPerSecond * sampleSize};
    stream << quint16{sampleSize} << quint16{8 * sampleSize};
    stream.writeRawData("data", 4);
    stream << quint32(samples.size());
    return head + samples;
}

FormPart spoken(const QString& fileName, const QByteArray& samples) {
    return {.key = "audio", .fileName = fileName, .bytes = waveFile(samples), .contentType = "audio/wav"};
}

template <class T>
Task<T> postForm(Providers providers, QString path, std::vector<FormPart> form) {
    const Json answer = co_await ApiClient{providers}.outsideShopData().postMultipart(path, std::move(form), patience);
    // Missing data is read like an empty object, so readRecord decides what may be absent.
    const Json& data = jsonAt(answer, "data");
    co_return readRecord<T>(data.is_null() ? Json::object() : data);
}

}  // namespace

const Loader<bool> assistantAvailableProvider{[](Ref ref) -> Task<bool> {
    const Json answer = co_await loadHourly<Json>(ref, "/assistant/disponible");
    // Anything but a plain true means that she isn't available.
    co_return jsonAt(answer, "disponible") == true;
}};

// 16 000 samples of 2 bytes, times 4/5, are 25 600 bytes: 0.8 seconds is the least.
bool isSpeech(const QByteArray& samples) { return samples.size() >= samplesPerSecond * sampleSize * 4 / 5; }

Task<ReponseAssistant> askAloud(Providers providers, QByteArray samples) {
    return postForm<ReponseAssistant>(std::move(providers), "/assistant/question", {spoken("question.wav", samples)});
}

Task<ReponseAssistant> askFor(Providers providers, QString intent) {
    return postForm<ReponseAssistant>(std::move(providers), "/assistant/question",
                                      {{.key = "intention", .text = intent}});
}

Task<ChampEntendu> askForField(Providers providers, QByteArray samples, QString expected) {
    return postForm<ChampEntendu>(std::move(providers), "/assistant/champ",
                                  {spoken("reponse.wav", samples), {.key = "attendu", .text = expected}});
}

Task<QByteArray> fetchVoice(Providers providers, QString voice) {
    return ApiClient{std::move(providers)}.getBytes("/assistant/voix/" + pathSegment(voice), patience);
}
