#include "engine/views/picture_source.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QImageReader>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QStandardPaths>

#include "engine/save_file.h"

size_t qHash(const PictureUse& use, size_t seed) {
    return qHashMulti(seed, use.address, use.pixels.width(), use.pixels.height(), use.fills);
}

namespace {

constexpr qint64 largestFile = 20 << 20, mostOnDisk = 200 << 20;  // bytes
constexpr int mostInMemory = 96 << 10;                            // kilobytes
constexpr size_t mostDownloads = 6;
constexpr int daysFresh = 7;
constexpr qint64 mostPixels = 120'000'000;  // more than any phone's camera gives

// The JPEG library takes all the memory that a picture asks for, unless it finds a limit of its own here.
[[maybe_unused]] const bool isJpegLimited = qputenv("JPEGMEM", "128M");

bool isRemote(const QString& address) { return address.startsWith("http:") || address.startsWith("https:"); }

QSize decodedSize(QSize whole, const PictureUse& use) {
    const QSize wanted = whole.scaled(use.pixels, use.fills ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio);
    return wanted.width() < whole.width() ? wanted.expandedTo({1, 1}) : whole;
}

struct Decoded {
    QImage image = {};  // none of a picture that is damaged or too large
    bool isPicture = false;
};

Decoded decode(QIODevice& file, const PictureUse& use) {
    QImageReader reader{&file};
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true);
    if (reader.format().startsWith("svg")) return {};  // an SVG file may name other files, which would be read, too
    const bool isTurned = reader.transformation() & QImageIOHandler::TransformationRotate90;
    const QSize whole = isTurned ? reader.size().transposed() : reader.size();
    if (!whole.isValid()) return {};
    if (qint64{whole.width()} * whole.height() > mostPixels) return {.isPicture = true};
    const QSize size = decodedSize(whole, use);
    reader.setScaledSize(isTurned ? size.transposed() : size);
    const QImage image = reader.read();
    const auto format = image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
    return {image.convertToFormat(format), true};
}

struct Found : Decoded {
    bool isFresh = false;
};

Found findOnDisk(const QString& path, const PictureUse& use) {
    QFile file{path};
    if (!file.open(QIODevice::ReadOnly)) return {};
    const auto fetchedAt = file.fileTime(QFileDevice::FileModificationTime);
    return {decode(file, use), fetchedAt.daysTo(QDateTime::currentDateTime()) < daysFresh};
}

// Deletes the oldest files once all together take too much room.
void boundFolder(const QDir& folder) {
    qint64 total = 0;
    for (const QFileInfo& file : folder.entryInfoList(QDir::Files, QDir::Time))
        if ((total += file.size()) > mostOnDisk) QFile::remove(file.filePath());
}

void keepOnDisk(const QString& path, const QByteArray& bytes) {
    static std::atomic<int> count = 0;
    const QDir folder = QFileInfo{path}.dir();
    if (count++ % 50 == 0) boundFolder(folder);
    trySaveFile(path, bytes);
}

// An empty path keeps nothing.
QImage decodeAndKeep(QByteArray bytes, const QString& path, const PictureUse& use) {
    QBuffer buffer{&bytes};
    buffer.open(QIODevice::ReadOnly);
    const Decoded decoded = decode(buffer, use);
    if (decoded.isPicture && !path.isEmpty()) keepOnDisk(path, bytes);
    return decoded.image;
}

Task<QByteArray> fetchOver(std::shared_ptr<QNetworkAccessManager> network, QUrl address) {
    QNetworkRequest request{address};
    request.setTransferTimeout(20'000);
    request.setMaximumRedirectsAllowed(4);
    const std::unique_ptr<QNetworkReply, QScopedPointerDeleteLater> reply{network->get(request)};
    const Promise<Nothing> finished;
    const auto boundSize = [reply = reply.get()] {
        const qint64 announced = reply->header(QNetworkRequest::ContentLengthHeader).toLongLong();
        if (std::max(announced, reply->bytesAvailable()) > largestFile) reply->abort();
    };
    QObject::connect(reply.get(), &QNetworkReply::metaDataChanged, boundSize);
    QObject::connect(reply.get(), &QNetworkReply::readyRead, boundSize);
    QObject::connect(reply.get(), &QNetworkReply::finished, [finished] { finished.resolve({}); });
    co_await finished;
    if (reply->error() != QNetworkReply::NoError) throw std::runtime_error{reply->errorString().toStdString()};
    co_return reply->readAll();
}

}  // namespace

const Provider<std::shared_ptr<PictureSource>> pictureSourceProvider{[](Ref&) {
    const auto network = std::make_shared<QNetworkAccessManager>();
    return std::make_shared<PictureSource>([network](QUrl address) { return fetchOver(network, std::move(address)); },
                                           QStandardPaths::writableLocation(QStandardPaths::CacheLocation) + "/photos");
}};

struct PictureSource::Job {
    PictureUse use;
    std::map<int, Answered> listeners = {};
    int lastListener = 0;
};

struct PictureSource::Download {
    QString address;
    Promise<QByteArray> bytes = {};
    std::vector<std::shared_ptr<Job>> jobs = {};

    bool isWanted() const {
        return std::ranges::any_of(jobs, [](const auto& job) { return !job->listeners.empty(); });
    }
};

PictureSource::PictureSource(Fetch fetch, QString folder)
    : fetch_{std::move(fetch)}, folder_{std::move(folder)}, inMemory_{mostInMemory} {}

QImage PictureSource::cached(const PictureUse& use) const {
    const QImage* known = inMemory_.object(use);
    return known ? *known : QImage{};
}

void PictureSource::forget() {
    ++round_;
    inMemory_.clear();
    decoders_.start([folder = QDir{folder_}] {
        for (const QFileInfo& file : folder.entryInfoList(QDir::Files)) QFile::remove(file.filePath());
    });
}

Subscription PictureSource::request(const PictureUse& use, Answered answered) {
    auto known = std::ranges::find_if(jobs_, [&use](const auto& job) { return job->use == use; });
    const auto job = known == jobs_.end() ? std::make_shared<Job>(Job{use}) : *known;
    const int id = ++job->lastListener;
    job->listeners.emplace(id, std::move(answered));
    if (known == jobs_.end()) {
        jobs_.push_back(job);
        start(run(shared_from_this(), job), "Photo illisible : ");
    }
    return Subscription{[weak = std::weak_ptr{job}, id] {
        if (const auto job = weak.lock()) job->listeners.erase(id);
    }};
}

Task<void> PictureSource::run(std::shared_ptr<PictureSource> self, std::shared_ptr<Job> job) {
    const PictureUse use = job->use;
    const bool isFetched = isRemote(use.address);
    const auto isOfNow = [self, round = self->round_] { return self->round_ == round; };
    const QByteArray name = QCryptographicHash::hash(use.address.toUtf8(), QCryptographicHash::Sha256).toHex();
    const QString path = isFetched ? self->folder_ + '/' + name : use.address;
    QImage image;
    std::exception_ptr failure;
    try {
        const Found found = co_await offLoop<Found>([path, use] { return findOnDisk(path, use); }, &self->decoders_);
        image = found.image;
        if (isFetched && !(found.isPicture && found.isFresh)) {
            const QByteArray bytes = co_await self->download(job);
            const QImage fetched = co_await offLoop<QImage>(
                [bytes, use, kept = isOfNow() ? path : QString{}] { return decodeAndKeep(bytes, kept, use); },
                &self->decoders_);
            if (!fetched.isNull()) image = fetched;  // an old photo is better than none
        }
    } catch (...) {
        failure = std::current_exception();
    }
    std::erase(self->jobs_, job);
    const bool isMissed = failure && !job->listeners.empty();
    if (isFetched && !image.isNull() && isOfNow())
        self->inMemory_.insert(use, new QImage{image}, int(image.sizeInBytes() / 1024) + 1);
    while (!job->listeners.empty()) {
        const Answered answered = job->listeners.extract(job->listeners.begin()).mapped();
        callSafely(answered, image);
    }
    if (isMissed) std::rethrow_exception(failure);
}

Promise<QByteArray> PictureSource::download(const std::shared_ptr<Job>& job) {
    const auto isSame = [&](const auto& download) { return download->address == job->use.address; };
    for (const auto* downloads : {&running_, &waiting_})
        if (const auto same = std::ranges::find_if(*downloads, isSame); same != downloads->end()) {
            (*same)->jobs.push_back(job);
            return (*same)->bytes;
        }
    waiting_.push_back(std::make_shared<Download>(Download{.address = job->use.address, .jobs = {job}}));
    const Promise<QByteArray> bytes = waiting_.back()->bytes;
    fetchNext();
    return bytes;
}

void PictureSource::fetchNext() {
    while (running_.size() < mostDownloads && !waiting_.empty()) {
        const auto next = waiting_.back();
        waiting_.pop_back();
        if (next->isWanted()) {
            running_.push_back(next);
            start(fetch(shared_from_this(), next));
        } else {
            next->bytes.reject(std::make_exception_ptr(std::runtime_error{"no longer needed"}));
        }
    }
}

Task<void> PictureSource::fetch(std::shared_ptr<PictureSource> self, std::shared_ptr<Download> download) {
    try {
        const QByteArray bytes = co_await self->fetch_(QUrl{download->address});
        std::erase(self->running_, download);
        download->bytes.resolve(bytes);
    } catch (...) {
        std::erase(self->running_, download);
        download->bytes.reject(std::current_exception());
    }
    self->fetchNext();
}
