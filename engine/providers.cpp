#include "engine/providers.h"

#include <QCoreApplication>

ProviderNode::~ProviderNode() { release(); }

void ProviderNode::refresh() {
    const auto store = store_.lock();
    if (!store || freshness_ == Freshness::InCheck) return;
    if (freshness_ == Freshness::Unsure) {
        freshness_ = Freshness::InCheck;  // values made of each other lead back here
        if (!hasNewerSource() && freshness_ == Freshness::InCheck) freshness_ = Freshness::Fresh;
    }
    if (freshness_ == Freshness::Fresh) return;
    release();
    if (std::exchange(owner_, store->owner) != store->owner) forgetAnswer();
    freshness_ = Freshness::Fresh;
    try {
        make(Ref{store, shared_from_this(), build_});
    } catch (...) {
        failure_ = std::current_exception();
        changed();
    }
}

bool ProviderNode::hasNewerSource() {
    // A making may end a source's watching of its own; the copy keeps this walk safe.
    for (const Source& source : std::vector{sources_}) {
        source.node->refresh();
        if (source.node->version_ != source.version) return true;
    }
    return false;
}

void ProviderNode::invalidate() {
    if (freshness_ >= Freshness::Stale) return;
    becomeUnsure();
    freshness_ = Freshness::Stale;
}

void ProviderNode::loadAgain() { loadAgain(&ProviderNode::isLoaded); }
void ProviderNode::loadAgainIfOld() { loadAgain(&ProviderNode::isOld); }

void ProviderNode::loadAgain(bool (ProviderNode::*isDue)() const) {
    if (std::exchange(isVisited_, true)) return;  // values made of each other lead back here
    for (const Source& source : std::vector{sources_}) source.node->loadAgain(isDue);
    isVisited_ = false;
    const bool changesElsewhere =
        std::ranges::any_of(sources_, [](const Source& source) { return source.node->isRemote_; });
    if (changesElsewhere && (this->*isDue)()) invalidate();
}

void ProviderNode::answerByHand() {
    if (const auto store = store_.lock()) owner_ = store->owner;
    ++build_;
    if (freshness_ != Freshness::Unmade) freshness_ = Freshness::Fresh;
    noteAnswer();
}

bool ProviderNode::isOfLastOwner() const {
    const auto store = store_.lock();
    return isOfService_ && store && owner_ != store->owner;
}

void ProviderNode::noteAnswer() {
    answeredAt_ = now();
    answered_.clear();
    for (const Source& source : sources_) answered_.push_back({source.node.get(), source.question});
}

int ProviderNode::question() const { return isRevision_ ? 0 : version_; }

void ProviderNode::changed() {
    ++version_;
    tellDependants();
    if (std::exchange(wasOldSince_, oldSince()) != oldSince()) reviewOldestShown();
}

void ProviderNode::reviewOldestShown() const {
    if (const auto store = store_.lock()) Providers{store}.invalidate(oldestShownProvider);
}

void ProviderNode::becomeUnsure() {
    if (freshness_ == Freshness::Fresh) freshness_ = Freshness::Unsure, tellDependants();
}

void ProviderNode::tellDependants() {
    for (ProviderNode* dependant : std::vector{dependants_}) dependant->becomeUnsure();
    if (const auto store = store_.lock(); store && !listeners_.empty()) store->queue(shared_from_this());
}

void ProviderNode::watch(const std::shared_ptr<ProviderNode>& source) {
    const auto known =
        std::find_if(sources_.begin(), sources_.end(), [&source](const Source& each) { return each.node == source; });
    if (known != sources_.end() || source->version_ == 0) return;  // it is still being made, and needs this one for it
    const int question = source->question();
    isOfService_ |= source->isRemote_ || source->isOfService_;
    sources_.push_back({source, source->version_, question});
    source->dependants_.push_back(this);
    const auto before = std::ranges::find(answered_, source.get(), &Question::source);
    if (before != answered_.end() && before->number != question) forgetAnswer();
}

bool ProviderNode::hasUsed(const std::shared_ptr<ProviderNode>& source) const {
    return std::ranges::find(sources_, source, &Source::node) != sources_.end() ||
           std::ranges::find(lastSources_, source.get()) != lastSources_.end();
}

void ProviderNode::release() {
    ++build_;
    lastSources_.clear();
    for (const Source& source : std::exchange(sources_, {})) {
        std::erase(source.node->dependants_, this);
        lastSources_.push_back(source.node.get());
    }
}

Subscription ProviderNode::listen(std::function<void()> onChange) {
    const int id = ++lastListener_;
    listeners_[id] = {std::move(onChange), version_};
    if (oldSince()) reviewOldestShown();
    return Subscription{[weak = weak_from_this(), id] {
        const auto node = weak.lock();
        if (!node) return;
        node->listeners_.erase(id);
        if (node->oldSince()) node->reviewOldestShown();
    }};
}

void ProviderNode::tellListeners() {
    std::vector<int> behind;
    for (const auto& [id, listener] : listeners_)
        if (listener.toldVersion != version_) behind.push_back(id);
    for (const int id : behind) {
        const auto listener = listeners_.find(id);  // an earlier one may have ended it
        if (listener == listeners_.end()) continue;
        listener->second.toldVersion = version_;
        callSafely(std::function{listener->second.onChange});  // which may end itself
    }
}

void ProviderStore::queue(std::shared_ptr<ProviderNode> node) {
    if (std::exchange(node->isQueued_, true)) return;
    queued_.push_back(std::move(node));
    if (queued_.size() > 1) return;
    QMetaObject::invokeMethod(
        qApp,
        [weak = weak_from_this()] {
            if (const auto store = weak.lock()) store->flush();
        },
        Qt::QueuedConnection);
}

void ProviderStore::add(const void* provider, Entry entry) {
    auto& entries = nodes_[provider];
    entries.push_back(std::move(entry));
    if (entries.size() > mostEntries) makeRoomLater();
}

void ProviderStore::makeRoom(std::vector<Entry>& entries) {
    size_t excess = entries.size() - std::min(entries.size(), mostEntries);
    std::erase_if(entries, [&excess](const Entry& entry) {
        const bool isIdle = excess > 0 && !entry.node->isWatched() && entry.node.use_count() == 1;
        return excess -= isIdle, isIdle;
    });
}

void ProviderStore::makeRoomLater() {
    if (std::exchange(isRoomDue_, true)) return;
    ScreenCode::afterwards([weak = weak_from_this()] {
        const auto store = weak.lock();
        if (!store) return;
        store->isRoomDue_ = false;
        for (auto& [provider, entries] : store->nodes_) makeRoom(entries);
    });
}

void ProviderStore::flush() {
    while (!queued_.empty()) {
        for (const auto& node : std::exchange(queued_, {})) {
            node->isQueued_ = false;
            node->refresh();
            node->tellListeners();
        }
    }
}

std::vector<std::shared_ptr<ProviderNode>> ProviderStore::listenedTo() const {
    std::vector<std::shared_ptr<ProviderNode>> found;
    for (const auto& [provider, entries] : nodes_)
        for (const Entry& entry : entries)
            if (entry.node->isListenedTo()) found.push_back(entry.node);
    return found;
}

void ProviderStore::close() {
    queued_.clear();
    const auto nodes = std::exchange(nodes_, {});
}

bool Providers::areAskedAgain() const {
    const auto asker = node_.lock();
    return asker && asker->hasData();
}

void Providers::loadAgainWhatIsWatched() const {
    for (const auto& node : store_->listenedTo()) node->loadAgain();
}
void Providers::loadAgainWhatIsOld() const {
    for (const auto& node : store_->listenedTo()) node->loadAgainIfOld();
}

void Ref::markRemote() const {
    markRevision();
    if (const auto node = node_.lock()) node->isRemote_ = true;
}
void Ref::markRevision() const {
    if (const auto node = node_.lock()) node->isRevision_ = true;
}

int countedChanges(Ref& ref) {
    ref.markRevision();
    return 0;
}

std::optional<DateTime> Ref::oldestShown() const {
    std::optional<DateTime> oldest;
    for (const auto& node : store_->listenedTo())
        if (const auto since = node->oldSince(); since && node->isOfService() && (!oldest || since->isBefore(*oldest)))
            oldest = since;
    return oldest;
}
const Provider<std::optional<DateTime>> oldestShownProvider{[](Ref& ref) { return ref.oldestShown(); }};

bool Ref::isCurrent() const {
    const auto node = node_.lock();
    return node && node->build_ == build_;
}

void Ref::watchNode(const std::shared_ptr<ProviderNode>& source) const {
    if (const auto node = node_.lock(); node && node->build_ == build_) node->watch(source);
}

void Ref::renewIfOld(const std::shared_ptr<ProviderNode>& source) const {
    const auto node = node_.lock();
    if (!node || node->build_ != build_) return;
    // The sources of this making's own sources are new enough. To load it again would begin them and this making anew,
    // and never end where they take long.
    const auto isNewEnough = [&] {
        std::vector<const ProviderNode*> used{node.get()};
        for (size_t i = 0; i < used.size(); ++i)
            for (const auto& each : used[i]->sources_)
                if (std::ranges::find(used, each.node.get()) == used.end()) used.push_back(each.node.get());
        return std::ranges::find(used, source.get()) != used.end();
    };
    if (!node->hasUsed(source) && !source->isListenedTo() && !isNewEnough()) source->loadAgainIfOld();
    // The answer to something else isn't shown while this one is waited for.
    source->refresh();
    const auto before = std::ranges::find(node->answered_, source.get(), &ProviderNode::Question::source);
    if (before != node->answered_.end() && before->number != source->question()) node->forgetAnswer();
}
