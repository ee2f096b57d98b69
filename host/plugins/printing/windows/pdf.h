#pragma once

#include <windows.h>

#include <asyncinfo.h>

// Windows draws PDF documents itself, through Windows.Data.Pdf. The compiler has no header for it: these are its
// interfaces as far as they are called, each method in its order.

extern "C" HRESULT __stdcall CreateStreamOverRandomAccessStream(IUnknown* stream, REFIID id, void** made);

struct Area {
    float width, height;
};

struct Work : IInspectable {  // something under way: IAsyncAction, or IAsyncOperation of what it gives
    virtual HRESULT __stdcall setCompleted(void*) = 0;
    virtual HRESULT __stdcall completed(void**) = 0;
    virtual HRESULT __stdcall results(void** result) = 0;
};

struct PageOptions : IInspectable {
    virtual HRESULT __stdcall source(void*) = 0;
    virtual HRESULT __stdcall setSource(float, float, float, float) = 0;
    virtual HRESULT __stdcall width(UINT32*) = 0;
    virtual HRESULT __stdcall setWidth(UINT32) = 0;
    virtual HRESULT __stdcall height(UINT32*) = 0;
    virtual HRESULT __stdcall setHeight(UINT32) = 0;
};

struct Page : IInspectable {
    virtual HRESULT __stdcall draw(IUnknown* stream, Work**) = 0;
    virtual HRESULT __stdcall drawWith(IUnknown* stream, IUnknown* options, Work**) = 0;
    virtual HRESULT __stdcall prepare(Work**) = 0;
    virtual HRESULT __stdcall index(UINT32*) = 0;
    virtual HRESULT __stdcall size(Area*) = 0;  // at 96 dots per inch
};

struct Pdf : IInspectable {
    virtual HRESULT __stdcall page(UINT32 index, Page**) = 0;
    virtual HRESULT __stdcall pages(UINT32*) = 0;
};

struct Pdfs : IInspectable {
    virtual HRESULT __stdcall loadFile(IUnknown*, Work**) = 0;
    virtual HRESULT __stdcall loadLockedFile(IUnknown*, HSTRING, Work**) = 0;
    virtual HRESULT __stdcall load(IUnknown* stream, Work**) = 0;
};

inline constexpr GUID pdfsId{0x433A0B5F, 0xC007, 0x4788, {0x90, 0xF2, 0x08, 0x14, 0x3D, 0x92, 0x25, 0x99}};
inline constexpr GUID optionsId{0x3C98056F, 0xB7CF, 0x4C29, {0x9A, 0x04, 0x52, 0xD9, 0x02, 0x67, 0xF4, 0x25}};
inline constexpr GUID streamId{0x905A0FE1, 0xBC53, 0x11DF, {0x8C, 0x49, 0x00, 0x1E, 0x4F, 0xC6, 0x86, 0xDA}};
