#pragma once

#include <concepts>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "engine/tasks.h"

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

    void refresh();        // makes the value when it is missing or out of date
    void invalidate();     // the next reading makes it anew
    void replaceMaking();  // whatever is still under way comes too late from now on
    [[nodiscard]] Subscription listen(std::function<void()> onChange);
    bool isWatched() const { return !listeners_.empty() || !dependants_.empty(); }

protected:
    virtual void make(Ref ref) = 0;
    void changed();             // the value is another one now
    bool hasNewOwner_ = false;  // the last value was made for somebody else

private:
    friend Ref;
    friend ProviderStore;
    struct Source {
        std::shared_ptr<ProviderNode> node;
        int version;
    };
    struct Listener {
        std::function<void()> onChange;
        int toldVersion;
    };
    enum class Freshness { Fresh, Unsure, Stale };

    void watch(const std::shared_ptr<ProviderNode>& source);
    void becomeUnsure();
    bool hasNewerSource();
    void tellListeners();
    void release();  // lets go of what the last making held

    std::weak_ptr<ProviderStore> store_;
    std::vector<Source> sources_;
    std::vector<ProviderNode*> dependants_;
    std::map<int, Listener> listeners_;
    std::vector<std::function<void()>> closers_;
    Freshness freshness_ = Freshness::Stale;
    int version_ = 0, build_ = 0, lastListener_ = 0, owner_ = 0;
    bool isQueued_ = false;
};

template <class T>
class ValueNode : public ProviderNode {
public:
    using ProviderNode::ProviderNode;

    const T& value() const { return *value_; }
    const T* known() const { return value_.get(); }
    void set(T value) {
        if constexpr (std::equality_comparable<T>) {
            if (value_ && *value_ == value) return;
        }
        value_ = std::make_unique<const T>(std::move(value));
        this->changed();
    }

protected:
    bool isMade() const { return value_ != nullptr; }

private:
    std::unique_ptr<const T> value_;
};

// All values of one application or one test.
class ProviderStore : public std::enable_shared_from_this<ProviderStore> {
public:
    // The node of a provider and key; `create` makes it on first use.
    template <class Node, class Key>
    std::shared_ptr<Node> node(const void* provider, const Key& key,
                               const std::function<std::shared_ptr<Node>()>& create);

    void settle();  // brings everything watched up to date and tells who listens
    void close();   // lets every value go

    std::map<const void*, std::shared_ptr<const void>> replacements;  // bodies put in place of a provider's own
    int owner = 0;                                                    // counts those who used the program

private:
    friend ProviderNode;
    struct Family {
        virtual ~Family() = default;
    };
    template <class Key>
    struct FamilyOf : Family {
        std::vector<std::pair<Key, std::shared_ptr<ProviderNode>>> entries;
    };
    // A search typed letter by letter leaves an entry a letter: the oldest that nobody watches make room.
    static constexpr size_t mostEntries = 64;

    void queue(std::shared_ptr<ProviderNode> node);

    std::map<const void*, std::unique_ptr<Family>> families_;
    std::vector<std::shared_ptr<ProviderNode>> queued_;
};

template <class Node, class Key>
std::shared_ptr<Node> ProviderStore::node(const void* provider, const Key& key,
                                          const std::function<std::shared_ptr<Node>()>& create) {
    auto& slot = families_[provider];
    if (!slot) slot = std::make_unique<FamilyOf<Key>>();
    auto& entries = static_cast<FamilyOf<Key>&>(*slot).entries;
    for (const auto& [knownKey, known] : entries)
        if (knownKey == key) return std::static_pointer_cast<Node>(known);
    if (entries.size() >= mostEntries) {
        const auto idle = std::find_if(entries.begin(), entries.end(), [](const auto& entry) {
            return !entry.second->isWatched() && entry.second.use_count() == 1;
        });
        if (idle != entries.end()) entries.erase(idle);
    }
    auto made = create();
    entries.emplace_back(key, made);
    return made;
}
