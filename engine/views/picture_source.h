#pragma once

#include <QCache>
#include <QImage>
#include <QUrl>

#include "engine/channels/work_threads.h"
#include "engine/providers.h"

// A picture and the size in which it is needed. It is decoded no larger than that, and never larger than the file has
// it.
struct PictureUse {
    QString address;  // http, https, or a file of this computer
    QSize pixels;
    bool fills = true;  // whether the picture shall fill `pixels`, and be cut, or be whole within them
    bool operator==(const PictureUse&) const = default;
};

// Fetches photos, decodes them off the event loop, one or two at a time, and keeps them: on disk as they came, in
// memory as they are shown.
class PictureSource : public std::enable_shared_from_this<PictureSource> {
public:
    using Fetch = std::function<Task<QByteArray>(QUrl address)>;
    PictureSource(Fetch fetch, QString folder);

    // The picture if it is in memory, else an empty one.
    QImage cached(const PictureUse& use) const;

    // Calls `answered` with the picture, or with an empty one when it can't be had. The pictures asked for last are
    // fetched first, and those that nobody waits for any more aren't fetched at all.
    using Answered = std::function<void(const QImage& picture)>;
    [[nodiscard]] Subscription request(const PictureUse& use, Answered answered);

    // Somebody else uses the program now: nothing is left of what was fetched.
    void forget();

private:
    struct Job;
    struct Download;

    static Task<void> run(std::shared_ptr<PictureSource> self, std::shared_ptr<Job> job);
    static Task<void> fetch(std::shared_ptr<PictureSource> self, std::shared_ptr<Download> download);
    Promise<QByteArray> download(const std::shared_ptr<Job>& job);
    void fetchNext();

    Fetch fetch_;
    QString folder_;
    QCache<PictureUse, QImage> inMemory_;
    OwnThreads decoders_{2};
    std::vector<std::shared_ptr<Job>> jobs_;
    std::vector<std::shared_ptr<Download>> waiting_, running_;
    int round_ = 0;  // another one after each forgetting
};

// Fetches over the network, with limits for time, size and redirections. Tests replace it.
extern const Provider<std::shared_ptr<PictureSource>> pictureSourceProvider;
