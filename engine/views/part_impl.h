#pragma once

// The template bodies of part.h, and the parts of views that are built of other views.

template <class Described, class Base>
const Described& PartOf<Described, Base>::view() const {
    return descriptionIn<Described>(*this->blueprint());
}

template <class T>
const T& Part::inherited() {
    if (const void* value = providedValue(typeid(T))) return *static_cast<const T*>(value);
    static const T unset{};
    return unset;
}

template <class Described, class Base>
void PartOf<Described, Base>::takeBlueprint(const Blueprint* previous) {
    shown(previous ? &descriptionIn<Described>(*previous) : nullptr);
}

template <class Described>
class WrappingPart : public PartOf<Described, Wrapper> {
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
};

// The parts of what is built of other views are one class for all descriptions.
OpenedPart openBuilt();
using StateMaker = std::unique_ptr<AnyViewState> (*)();
OpenedPart openStateful(StateMaker makeState);

template <class Described>
OpenedPart openState() {
    return openStateful([]() -> std::unique_ptr<AnyViewState> {
        return std::unique_ptr<AnyViewState>{new typename Described::State()};
    });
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
    if constexpr (std::is_empty_v<Described>)
        return true;
    else if constexpr (std::equality_comparable<Described>)
        return description == descriptionIn<Described>(other);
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
        return openBuilt();
}

template <class Described>
View BlueprintOf<Described>::build(Context& context) const {
    if constexpr (requires { description.build(context); })
        return description.build(context);
    else
        return {};
}
