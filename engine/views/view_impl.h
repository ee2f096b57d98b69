#pragma once

// The template bodies of view.h and the parts behind views that are built of other views.

class Blueprint {
public:
    virtual ~Blueprint() = default;
    virtual OpenedPart open() const = 0;
    virtual const std::type_info& type() const = 0;
    virtual bool equals(const Blueprint& sameType) const = 0;  // false when it can't be told
    virtual View build(Context& context) const = 0;            // of those that have it
};

template <class T>
class BlueprintOf final : public Blueprint {
public:
    explicit BlueprintOf(T description) : description{std::move(description)} {}
    OpenedPart open() const override;
    const std::type_info& type() const override { return typeid(T); }
    bool equals(const Blueprint& sameType) const override;
    View build(Context& context) const override;

    const T description;
};

template <class T>
const T& descriptionIn(const Blueprint& blueprint) {
    return static_cast<const BlueprintOf<T>&>(blueprint).description;
}

// Held by its base, so that the compiler makes one kind of pointer for all descriptions.
template <Description T>
View::View(T description) : blueprint_{static_cast<const Blueprint*>(new BlueprintOf<T>{std::move(description)})} {}

inline bool View::isSameKind(const View& other) const {
    if (!blueprint_ || !other.blueprint_) return !blueprint_ && !other.blueprint_;
    return key_ == other.key_ && blueprint_->type() == other.blueprint_->type();
}

struct Context::Anchor {
    Part* part;
    Providers providers;
    std::map<const ProviderNode*, Subscription> watched;
    std::list<std::function<void()>> onGone;

    void watch(ProviderNode& node);
};

template <class Source, class... Key>
const typename Source::Value& Context::watch(const Source& source, const Key&... key) const {
    const auto node = providers().node(source, key...);
    if (!node->isListenedTo()) node->loadAgainIfOld();
    node->refresh();
    if (isShown()) anchor_->watch(*node);
    return valueIn<typename Source::Value>(node).value();
}

const void* inheritedValue(const Context& context, const std::type_info& type);

template <class T>
const T& Context::find() const {
    if (const void* value = inheritedValue(*this, typeid(T))) return *static_cast<const T*>(value);
    static const T unset{};
    return unset;
}

#include "engine/views/part.h"
