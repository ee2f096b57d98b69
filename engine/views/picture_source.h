#pragma once

#include <QCache>
#include <QImage>
#include <QUrl>

#include "engine/providers.h"

// What a picture is needed for. It is decoded no larger than that, and never larger than it is.
struct PictureUse {
    QString address;  // http, https, or a file of this computer
    QSize pixels;
    bool fills = true;  // cut to fill them, or else whole within them
    bool operator==(const PictureUse&) const = default;
};

// Fetches photos, decodes them off the event loop, and keeps them: on disk as they came, in memory as they are shown.
class PictureSource : public std::enable_shared_from_this<PictureSource> {
public:
    using Fetch = std::function<Task<QByteArray>(QUrl address)>;
    PictureSource(Fetch fetch, QString folder);

    // None when it isn't in memory.
    QImage known(const PictureUse& use) const;

    // Calls with the picture, or with none when it can't be had. Those asked for last come first, and what nobody
    // waits for any more isn't fetched.
    using Answered = std::function<void(const QImage& picture)>;
    [[nodiscard]] Subscription request(const PictureUse& use, Answered answered);

private:
    struct Job;
    struct Download;

    static Task<void> run(std::shared_ptr<PictureSource> self, std::shared_ptr<Job> job);
    static Task<void> fetch(std::shared_ptr<PictureSource> self, std::shared_ptr<Download> download);
    Answer<QByteArray> download(const std::shared_ptr<Job>& job);
    void fetchNext();

    Fetch fetch_;
    QString folder_;
    QCache<PictureUse, QImage> inMemory_;
    std::vector<std::shared_ptr<Job>> jobs_;
    std::vector<std::shared_ptr<Download>> waiting_, running_;
};

// Over the network, with bounds on time, size and redirections. A test replaces it.
extern const Provider<std::shared_ptr<PictureSource>> pictureSourceProvider;
