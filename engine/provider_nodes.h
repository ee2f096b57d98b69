#pragma once

#include <any>
#include <concepts>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "engine/clock.h"

// The machinery under providers.h: one node a value, linked to the nodes it was made from.

class Ref;
class ProviderStore;

// Ends with its owner.
class Subscription {
public:
    Subscription() = default;
    explicit Subscription(std::function<void()> end) : end_{std::move(end)} {}
    Subscription(Subscription&& other) noexcept : end_{std::exchange(other.end_, nullptr)} {}
    Subscription& operator=(Subscription&& other) noexcept {
        std::swap(end_, other.end_);
        return *this;
    }
    ~Subscription() {
        if (end_) end_();
    }

private:
    std::function<void()> end_;
};

class ProviderNode : public std::enable_shared_from_this<ProviderNode> {
public:
    explicit ProviderNode(std::weak_ptr<ProviderStore> store) : store_{std::move(store)} {}
    virtual ~ProviderNode();

    void refresh();     // makes the value when it is missing or out of date; a failure is a value like another
    void invalidate();  // the next reading makes it anew
    void loadAgain();   // with what it was made from, as far as that is remote; quietly
    void loadAgainIfOld();
    void answerByHand();  // the data is about to be set: whatever is still under way comes too late
    [[nodiscard]] Subscription listen(std::function<void()> onChange);
    virtual bool hasData() const { return false; }   // from an earlier loading
    virtual bool isLoaded() const { return false; }  // it was waited for, and nothing is under way
    virtual bool isOld() const { return false; }
    virtual std::optional<DateTime> oldSince() const { return {}; }  // when data came that couldn't be loaded again
    bool isOfService() const { return isOfService_; }                // also if only by what it was made from
    bool isOfLastOwner() const;                                      // data of the service that came for somebody else
    bool isListenedTo() const { return !listeners_.empty(); }
    bool isWatched() const { return isListenedTo() || !dependants_.empty(); }

protected:
    virtual void make(Ref ref) = 0;
    void changed();  // the value is another one now
    // The data in hand answers what is asked: it stays until something else is, or somebody else asks.
    void noteAnswer();
    virtual void forgetAnswer() {}
    virtual int question() const;  // another number for whoever is made from it to ask something else
    std::exception_ptr failure_;   // of the last making
    std::optional<DateTime> answeredAt_;

private:
    friend Ref;
    friend ProviderStore;
    struct Source {
        std::shared_ptr<ProviderNode> node;
        int version, question;
    };
    struct Question {
        const ProviderNode* source;  // only to be compared: it may be gone
        int number;
    };
    struct Listener {
        std::function<void()> onChange;
        int toldVersion;
    };
    enum class Freshness { Fresh, InCheck, Unsure, Stale, Unmade };

    void watch(const std::shared_ptr<ProviderNode>& source);
    void loadAgain(bool (ProviderNode::*isDue)() const);
    void becomeUnsure();
    void tellDependants();
    bool hasNewerSource();
    bool hasUsed(const std::shared_ptr<ProviderNode>& source) const;  // from this making or the last
    void tellListeners();
    void reviewOldestShown() const;
    void release();  // lets go of what the last making held

    std::weak_ptr<ProviderStore> store_;
    std::vector<Source> sources_;
    std::vector<const ProviderNode*> lastSources_;  // only to be compared: they may be gone
    std::optional<DateTime> wasOldSince_;
    std::vector<Question> answered_;  // what the data in hand was made from
    std::vector<ProviderNode*> dependants_;
    std::map<int, Listener> listeners_;
    Freshness freshness_ = Freshness::Unmade;
    int version_ = 0, build_ = 0, lastListener_ = 0, owner_ = 0;
    bool isQueued_ = false, isRemote_ = false, isVisited_ = false;
    bool isRevision_ = false, isOfService_ = false;
};

template <class T>
class ValueNode : public ProviderNode {
public:
    using ProviderNode::ProviderNode;

    const T& value() const {
        if (failure_) std::rethrow_exception(failure_);
        if (!value_) throw std::logic_error{"a provider needs its own value"};
        return *value_;
    }
    const T* peek() const { return value_.get(); }
    void set(T value) {
        const bool hadFailed = std::exchange(failure_, nullptr) != nullptr;
        if constexpr (std::equality_comparable<T>) {
            if (!hadFailed && value_ && *value_ == value) return;
        }
        value_ = std::make_unique<const T>(std::move(value));
        this->changed();
    }

protected:
    std::unique_ptr<const T> value_;
};

// All values of one application or one test.
class ProviderStore : public std::enable_shared_from_this<ProviderStore> {
public:
    // The nodes of one provider, a key each.
    struct Entry {
        std::any key;
        std::shared_ptr<ProviderNode> node;
    };
    const std::vector<Entry>& nodesOf(const void* provider) { return nodes_[provider]; }
    void add(const void* provider, Entry entry);

    void flush();  // brings everything watched up to date and calls the listeners
    bool isFlushed() const { return queued_.empty(); }
    std::vector<std::shared_ptr<ProviderNode>> listenedTo() const;
    void close();  // lets every value go

    std::map<const void*, std::shared_ptr<const void>> replacements;  // bodies instead of a provider's own
    int owner = 1;                                                    // counts those who used the program

private:
    friend ProviderNode;
    // A search typed letter by letter leaves an entry a letter: the oldest that nobody watches make room. What has been
    // read holds until the event loop goes on.
    static constexpr size_t mostEntries = 64;

    void queue(std::shared_ptr<ProviderNode> node);
    void makeRoomLater();
    static void makeRoom(std::vector<Entry>& entries);

    std::map<const void*, std::vector<Entry>> nodes_;
    std::vector<std::shared_ptr<ProviderNode>> queued_;
    bool isRoomDue_ = false;
};
