#pragma once

#include <windows.h>

#include <memory>
#include <stdexcept>

// Helpers for Windows' objects with interfaces.

struct Release {
    void operator()(IUnknown* part) const { part->Release(); }
};
template <class T>
using Held = std::unique_ptr<T, Release>;

inline void check(HRESULT result) {
    if (FAILED(result)) throw std::runtime_error{"Windows says " + std::to_string(result)};
}

// Takes what a call leaves in its last argument.
template <class T, class Call>
Held<T> made(Call call) {
    T* part = nullptr;
    check(call(&part));
    return Held<T>{part};
}
