#pragma once

// The template bodies of providers.h.

template <class T>
class MadeNode : public ValueNode<T> {
public:
    MadeNode(std::weak_ptr<ProviderStore> store, std::function<T(Ref&)> body)
        : ValueNode<T>{std::move(store)}, body_{std::move(body)} {}

private:
    void make(Ref ref) override { this->set(body_(ref)); }

    std::function<T(Ref&)> body_;
};

template <class T>
class LoadedNode : public ValueNode<Loaded<T>> {
public:
    LoadedNode(std::weak_ptr<ProviderStore> store, std::function<Task<T>(Ref)> body)
        : ValueNode<Loaded<T>>{std::move(store)}, body_{std::move(body)} {}

private:
    void make(Ref ref) override {
        begun_ = uptime();
        this->set({lastData(), nullptr, true, this->oldSince()});
        start(run(std::static_pointer_cast<LoadedNode>(this->shared_from_this()), std::move(ref)));
    }

    static Task<void> run(std::shared_ptr<LoadedNode> self, Ref ref) {
        std::optional<T> answer;
        std::exception_ptr failure;
        try {
            answer.emplace(co_await self->body_(ref));
        } catch (...) {
            failure = std::current_exception();
        }
        if (!ref.isCurrent()) co_return;  // a late answer is dropped
        self->ended_ = uptime();
        const auto last = self->lastData();
        if (!answer) co_return self->set({last, failure, false, last ? self->answeredAt_ : std::nullopt});
        self->noteAnswer();
        self->set({unchangedOr(last, *std::move(answer)), nullptr, false});
    }

    int question() const override { return question_; }
    void forgetAnswer() override {
        if (!lastData()) return;
        ++question_;
        this->set({nullptr, nullptr, true});
    }

    bool hasData() const override { return lastData() != nullptr; }
    bool isLoaded() const override { return this->value_ && !this->value_->isLoading; }
    // A value that took long is believed for longer: on a poor line a page that is left and opened again doesn't block
    // others.
    bool isOld() const override {
        constexpr double youngFailure = 500, young = 2'000, timesItTook = 10;
        if (!isLoaded()) return false;
        const double age = uptime() - ended_;
        return age > (this->value_->hasFailed() ? youngFailure : std::max(young, timesItTook * (ended_ - begun_)));
    }

    std::optional<DateTime> oldSince() const override { return this->value_ ? this->value_->oldSince : std::nullopt; }

    // Equal data keeps its address, so that nothing is built again for it.
    static std::shared_ptr<const T> unchangedOr(std::shared_ptr<const T> last, T answer) {
        if constexpr (std::equality_comparable<T>) {
            if (last && *last == answer) return last;
        }
        return std::make_shared<const T>(std::move(answer));
    }

    std::shared_ptr<const T> lastData() const { return this->value_ ? this->value_->data : nullptr; }

    std::function<Task<T>(Ref)> body_;
    double begun_ = 0, ended_ = 0;
    int question_ = 0;
};

template <class T, class Key>
std::shared_ptr<ProviderNode> makeNode(ProviderStore& store, const Provider<T, Key>& provider, const Key& key) {
    const std::weak_ptr<ProviderStore> owner = store.weak_from_this();
    const auto replacement = store.replacements.find(&provider);
    if (replacement != store.replacements.end())
        return std::make_shared<MadeNode<T>>(owner,
                                             *static_cast<const std::function<T(Ref&)>*>(replacement->second.get()));
    if constexpr (std::same_as<Key, NoKey>)
        return std::make_shared<MadeNode<T>>(owner, provider.make);
    else
        return std::make_shared<MadeNode<T>>(owner, [&provider, key](Ref& ref) { return provider.make(ref, key); });
}
template <class T, class Key>
std::shared_ptr<ProviderNode> makeNode(ProviderStore& store, const Loader<T, Key>& loader, const Key& key) {
    const std::weak_ptr<ProviderStore> owner = store.weak_from_this();
    if constexpr (std::same_as<Key, NoKey>)
        return std::make_shared<LoadedNode<T>>(owner, loader.load);
    else
        return std::make_shared<LoadedNode<T>>(owner,
                                               [&loader, key](Ref ref) { return loader.load(std::move(ref), key); });
}

template <class Source, class Key>
std::shared_ptr<ProviderNode> nodeOf(ProviderStore& store, const Source& source, const Key& key) {
    for (const auto& [known, node] : store.nodesOf(&source))
        if (*std::any_cast<Key>(&known) == key) return node;
    const std::shared_ptr<ProviderNode> node = makeNode(store, source, key);
    store.add(&source, {key, node});
    return node;
}

template <class Source, class... Key>
std::shared_ptr<ProviderNode> Providers::node(const Source& source, const Key&... key) const {
    using FullKey = typename Source::FullKey;
    static_assert(sizeof...(Key) == 1 || std::same_as<FullKey, NoKey>, "this provider is read by a key");
    return source.findNode(*store_, source, FullKey{key...});
}

// The node of a provider whose values are of this type.
template <class T>
ValueNode<T>& valueIn(const std::shared_ptr<ProviderNode>& node) {
    return static_cast<ValueNode<T>&>(*node);
}

template <class Source, class... Key>
const typename Source::Value& Providers::read(const Source& source, const Key&... key) const {
    const auto read = node(source, key...);
    read->refresh();
    return valueIn<typename Source::Value>(read).value();
}

template <class Source, class... Key>
const typename Source::Value* Providers::peek(const Source& source, const Key&... key) const {
    const auto known = node(source, key...);
    return known->isOfLastOwner() ? nullptr : valueIn<typename Source::Value>(known).peek();
}

template <class T, class K, class... Key>
Task<T> Providers::load(const Loader<T, K>& loader, Key... key) const {
    const auto loading = node(loader, key...);
    const auto& now = valueIn<Loaded<T>>(loading);
    if (const auto* last = now.peek(); last && last->hasFailed() && loading->isOld()) loading->invalidate();
    loading->refresh();
    while (now.value().isLoading) {
        const Promise<Nothing> change;
        const Subscription subscription = loading->listen([change] { change.resolve({}); });
        co_await change;
        loading->refresh();
    }
    if (now.value().failure) std::rethrow_exception(now.value().failure);
    co_return *now.value().data;
}

template <class T>
void Providers::set(const Provider<T>& provider, std::type_identity_t<T> value) const {
    const auto changed = node(provider);
    changed->refresh();
    valueIn<T>(changed).set(std::move(value));
}

template <class T>
void Providers::setData(const Loader<T>& loader, std::type_identity_t<T> data) const {
    setData(loader, NoKey{}, std::move(data));
}

template <class T, class Key>
void Providers::setData(const Loader<T, Key>& loader, const std::type_identity_t<Key>& key,
                        std::type_identity_t<T> data) const {
    const auto changed = node(loader, key);
    changed->answerByHand();
    valueIn<Loaded<T>>(changed).set({std::make_shared<const T>(std::move(data)), nullptr, false});
}

template <class Source, class... Key>
void Providers::invalidate(const Source& source, const Key&... key) const {
    node(source, key...)->invalidate();
}

template <class Source, class... Key>
Subscription Providers::listen(std::function<void()> onChange, const Source& source, const Key&... key) const {
    const auto watched = node(source, key...);
    if (!watched->isListenedTo()) watched->loadAgainIfOld();
    watched->refresh();
    return watched->listen(std::move(onChange));
}

template <class T>
void Providers::replace(const Provider<T>& provider, std::type_identity_t<std::function<T(Ref&)>> make) const {
    store_->replacements[&provider] = std::make_shared<const std::function<T(Ref&)>>(std::move(make));
}

template <class Source, class... Key>
const typename Source::Value& Ref::watch(const Source& source, const Key&... key) {
    const auto watched = node(source, key...);
    renewIfOld(watched);
    watched->refresh();
    watchNode(watched);
    return valueIn<typename Source::Value>(watched).value();
}

template <class T, class K, class... Key>
Task<T> Ref::watchLoaded(const Loader<T, K>& loader, Key... key) const {
    const Ref self = *this;
    const auto watched = node(loader, key...);
    self.renewIfOld(watched);
    if (self.read(loader, key...).hasFailed()) watched->invalidate();
    std::optional<T> data;
    std::exception_ptr failure;
    try {
        data = co_await self.load(loader, key...);
    } catch (...) {
        failure = std::current_exception();
    }
    self.watchNode(watched);
    if (failure) std::rethrow_exception(failure);
    co_return std::move(*data);
}

template <class T>
std::shared_ptr<const T> Ref::lastData() const {
    const auto self = node_.lock();
    const auto* last = self ? valueIn<Loaded<T>>(self).peek() : nullptr;
    return last ? last->data : nullptr;
}
