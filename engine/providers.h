#pragma once

#include "engine/provider_nodes.h"

// Shared state. A provider says how a value is made; the value lives in `Providers`: made on first reading, kept, and
// made again when something it watched has changed. A provider is a global constant, its address is its identity.
//
//     inline const Provider<ApiClient> apiClientProvider{[](Ref& ref) { return ApiClient{ref.watch(...)}; }};
//     inline const Loader<PageModel<DetteModel>, int> debtsProvider{[](Ref ref, int page) -> Task<...> { ... }};

struct NoKey {
    bool operator==(const NoKey&) const = default;
};

template <class Source, class Key>
using NodeFinder = std::shared_ptr<ProviderNode> (*)(ProviderStore& store, const Source& source, const Key& key);
template <class Source, class Key>
std::shared_ptr<ProviderNode> nodeOf(ProviderStore& store, const Source& source, const Key& key);

template <class T, class Key = NoKey>
struct Provider {
    using Value = T;
    using FullKey = Key;
    std::conditional_t<std::same_as<Key, NoKey>, T (*)(Ref&), T (*)(Ref&, const Key&)> make;
    NodeFinder<Provider, Key> findNode = nodeOf<Provider, Key>;  // compiled where the provider is, not in every reader
};

template <class T>
struct Loaded;

// A provider whose value has to be waited for.
template <class T, class Key = NoKey>
struct Loader {
    using Value = Loaded<T>;
    using FullKey = Key;
    std::conditional_t<std::same_as<Key, NoKey>, Task<T> (*)(Ref), Task<T> (*)(Ref, Key)> load;
    NodeFinder<Loader, Key> findNode = nodeOf<Loader, Key>;
};

// Loading, data or a failure. The last data stays while the same is loaded again, and after a failure. It goes as soon
// as something else is asked for: when a provider that the loader watches has another value (a depot, a page, a
// filter), or a loader that it watches has lost its own data for such a reason.
template <class T>
struct Loaded {
    std::shared_ptr<const T> data;
    std::exception_ptr failure;
    bool isLoading = true;
    std::optional<DateTime> oldSince = {};  // when the data came, if loading it again has failed since

    bool hasData() const { return data != nullptr; }
    bool hasFailed() const { return failure != nullptr; }
    const T& operator*() const { return *data; }
    const T* operator->() const { return data.get(); }
    bool operator==(const Loaded&) const = default;
};

// Reads and changes shared values; copies mean the same container. What `read` gives holds until the value changes:
// copy it before a wait.
class Providers {
public:
    Providers() : store_{std::make_shared<ProviderStore>()} {}
    explicit Providers(std::shared_ptr<ProviderStore> store) : store_{std::move(store)} {}

    template <class Source, class... Key>
    const typename Source::Value& read(const Source& source, const Key&... key) const;

    // The owner's value in hand, however old, without having it made; null when there is none.
    template <class Source, class... Key>
    const typename Source::Value* peek(const Source& source, const Key&... key) const;

    // A loader's data, once it is there; its failure otherwise. What failed a while ago is tried again.
    template <class T, class K, class... Key>
    Task<T> load(const Loader<T, K>& loader, Key... key) const;

    // Sets the value until the provider's sources change or it is invalidated. A loader that nobody has read yet
    // shows it while it loads for its first reader.
    template <class T>
    void set(const Provider<T>& provider, std::type_identity_t<T> value) const;
    template <class T>
    void setData(const Loader<T>& loader, std::type_identity_t<T> data) const;
    template <class T, class Key>
    void setData(const Loader<T, Key>& loader, const std::type_identity_t<Key>& key,
                 std::type_identity_t<T> data) const;

    // The next reading makes the value anew; a loader keeps showing its last data meanwhile.
    template <class Source, class... Key>
    void invalidate(const Source& source, const Key&... key) const;

    // Remote values are changed by others, too. Values loaded with their help are loaded again when somebody begins to
    // watch them and they are old, and when these are called while somebody watches them.
    void loadAgainWhatIsOld() const;
    void loadAgainWhatIsWatched() const;

    // Somebody else uses the program now, or the same person for another house: what is loaded again shows none of the
    // last data meanwhile. Gives the new owner's number, which is higher than the last.
    int changeOwner() const { return ++store_->owner; }

    // What a click begins is its owner's, however long it takes: whoever copies a view's providers has them from then
    // on. All others are of whoever is there.
    int owner() const { return owner_ ? owner_ : store_->owner; }
    bool isOwnerHere() const { return owner() == store_->owner; }
    void claim() { owner_ = store_->owner; }

    // Calls from the event loop after each change.
    template <class Source, class... Key>
    [[nodiscard]] Subscription listen(std::function<void()> onChange, const Source& source, const Key&... key) const;

    // Gives a provider another body, before its first reading.
    template <class T>
    void replace(const Provider<T>& provider, std::type_identity_t<std::function<T(Ref&)>> make) const;

    void flush() const { store_->flush(); }  // now, instead of at the next turn of the event loop
    bool isFlushed() const { return store_->isFlushed(); }
    void close() const { store_->close(); }

    bool areAskedAgain() const;  // by a loader that has data in hand

protected:
    friend class Context;
    template <class Source, class... Key>
    std::shared_ptr<ProviderNode> node(const Source& source, const Key&... key) const;

    std::shared_ptr<ProviderStore> store_;
    std::weak_ptr<ProviderNode> node_;  // whose body this is for, if any
    int owner_ = 0;
};

// The providers as a provider's own body sees them. A loader's body takes it by value and may use it after a wait.
class Ref : public Providers {
public:
    Ref(std::shared_ptr<ProviderStore> store, const std::shared_ptr<ProviderNode>& node, int build)
        : Providers{std::move(store)}, build_{build} {
        node_ = node;
    }

    // Reads, and has the own value made again when that one changes.
    template <class Source, class... Key>
    const typename Source::Value& watch(const Source& source, const Key&... key);

    // Waits for the data of another loader and watches it only from then on. A loader that watched it while it was
    // still loading would begin again, and ask the service twice. When the other one has failed, it is tried again.
    template <class T, class K, class... Key>
    Task<T> watchLoaded(const Loader<T, K>& loader, Key... key) const;

    // The last data of the loader whose body this is, while the same is asked again.
    template <class T>
    std::shared_ptr<const T> lastData() const;

    bool isCurrent() const;     // false once the value was made anew or let go
    void markRemote() const;    // the value comes from the service: see loadAgainWhatIsOld
    void markRevision() const;  // another value asks for the same again
    std::optional<DateTime> oldestShown() const;

private:
    void watchNode(const std::shared_ptr<ProviderNode>& source) const;
    void renewIfOld(const std::shared_ptr<ProviderNode>& source) const;  // when it wasn't watched before

    int build_;
};

// When the oldest of the service's data came that is watched although it couldn't be loaded again since.
extern const Provider<std::optional<DateTime>> oldestShownProvider;

// The body of a provider that counts changes made elsewhere. Loaders that watch it ask for the same again.
//     const Provider<int> salesRevisionProvider{countedChanges};
int countedChanges(Ref& ref);

#include "engine/providers_impl.h"
