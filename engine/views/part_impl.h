#pragma once

// The template bodies of part.h, and the parts of views that are built of other views.

template <class Described>
const Described& PartOf<Described>::view() const {
    return static_cast<const BlueprintOf<Described>*>(blueprint())->description;
}

template <class T>
const T& Part::inherited() {
    if (const void* value = providedValue(typeid(T))) return *static_cast<const T*>(value);
    static const T unset{};
    return unset;
}

template <class Described>
void PartOf<Described>::take(const Blueprint* previous) {
    shown(previous ? &static_cast<const BlueprintOf<Described>*>(previous)->description : nullptr);
}

// Takes the size and place of its only child.
template <class Described>
class WrappingPart : public PartOf<Described> {
public:
    std::optional<double> baseline() const override { return this->child() ? this->child()->baseline() : std::nullopt; }
    Flex flex() const override { return this->child() ? this->child()->flex() : Flex{}; }

protected:
    void shown(const Described* previous) override {
        if constexpr (requires { &Described::child; }) showLaidOutBy(previous);
    }
    // Lays out anew when one of these settings is another one.
    template <class... Setting>
    void showLaidOutBy(const Described* previous, Setting Described::*... settings) {
        if (previous && (false || ... || (previous->*settings != this->view().*settings))) this->layoutChanged();
        this->show(this->view().child);
    }
    QSizeF arrange(const Room& room) override {
        return this->child() ? this->child()->fit(room) : QSizeF{room.minWidth, room.minHeight};
    }
};

template <class Described>
class BuiltPart final : public WrappingPart<Described> {
    void shown(const Described*) override { buildAgain(); }
    void buildAgain() override {
        this->showBuilt([this](Context& context) { return this->view().build(context); });
    }
};

template <class Described>
class StatePart final : public WrappingPart<Described> {
public:
    ~StatePart() override {
        this->closeContext();
        if (state_) attempt([this] { state_->closed(); });
        this->closeChildren();  // they may still call the state
    }

private:
    void shown(const Described* previous) override {
        if (!previous) {
            state_ = std::make_shared<typename Described::State>();
            static_cast<AnyViewState&>(*state_).context_ = this->context();
        }
        state_->view_ = {this->keptBlueprint(), &this->view()};
        if (previous)
            attempt([&] { state_->updated(*previous); });
        else
            state_->opened();
        buildAgain();
    }
    void buildAgain() override {
        this->showBuilt([this](Context& context) { return state_->build(context); });
    }

    std::shared_ptr<ViewState<Described>> state_;
};

template <class Described>
OpenedPart openState() {
    return std::make_unique<StatePart<Described>>();
}

template <class T>
class ProvidePart final : public WrappingPart<Provide<T>> {
    void attached() override { this->setInheritanceScope(); }
    void shown(const Provide<T>* previous) override {
        if (previous && !(previous->value == this->view().value)) this->tellInheritedChange(typeid(T));
        this->show(this->view().child);
    }
    const void* provides(const std::type_info& type) const override {
        return type == typeid(T) ? &this->view().value : nullptr;
    }
    View provideAgain(View child) const override { return Provide<T>{this->view().value, std::move(child)}; }
};

template <class T>
OpenedPart Provide<T>::open() {
    return std::make_unique<ProvidePart<T>>();
}

template <class Described>
bool BlueprintOf<Described>::equals(const Blueprint& other) const {
    if constexpr (std::equality_comparable<Described>)
        return description == static_cast<const BlueprintOf&>(other).description;
    else
        return false;
}

template <class Described>
std::unique_ptr<Part> BlueprintOf<Described>::open() const {
    if constexpr (requires { Described::open(); })
        return Described::open();
    else if constexpr (requires { typename Described::State; })
        return openState<Described>();
    else
        return std::make_unique<BuiltPart<Described>>();
}
