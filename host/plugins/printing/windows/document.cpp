#include "host/plugins/printing/document.h"

#include <windows.h>

#include <asyncinfo.h>
#include <roapi.h>
#include <winstring.h>

#include "host/windows/com.h"

// Windows draws PDF documents itself, through Windows.Data.Pdf. The compiler has no header for it: these are its
// interfaces as far as they are called, each method in its place.

extern "C" HRESULT __stdcall CreateStreamOverRandomAccessStream(IUnknown* stream, REFIID id, void** made);

namespace {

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

constexpr GUID pdfsId{0x433A0B5F, 0xC007, 0x4788, {0x90, 0xF2, 0x08, 0x14, 0x3D, 0x92, 0x25, 0x99}};
constexpr GUID optionsId{0x3C98056F, 0xB7CF, 0x4C29, {0x9A, 0x04, 0x52, 0xD9, 0x02, 0x67, 0xF4, 0x25}};
constexpr GUID streamId{0x905A0FE1, 0xBC53, 0x11DF, {0x8C, 0x49, 0x00, 0x1E, 0x4F, 0xC6, 0x86, 0xDA}};

constexpr GUID workId{0x00000036, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};

template <class T>
Held<T> as(IUnknown& part, const GUID& id) {
    return made<T>([&](T** made) { return part.QueryInterface(id, reinterpret_cast<void**>(made)); });
}

struct Name {
    explicit Name(const wchar_t* text) { check(WindowsCreateString(text, UINT32(wcslen(text)), &string)); }
    ~Name() { WindowsDeleteString(string); }
    HSTRING string;
};

void* finished(const Held<Work>& work) {
    const auto state = as<IAsyncInfo>(*work, workId);
    AsyncStatus status = Started;
    while (SUCCEEDED(state->get_Status(&status)) && status == Started) Sleep(1);
    void* result = nullptr;
    check(work->results(&result));
    return result;
}

Held<IInspectable> newObject(const wchar_t* kind) {
    const Name name{kind};
    return made<IInspectable>([&](IInspectable** made) { return RoActivateInstance(name.string, made); });
}

// Bytes as Windows.Data.Pdf reads and writes them, and as everybody else does.
struct Memory {
    Held<IUnknown> forPdf = as<IUnknown>(*newObject(L"Windows.Storage.Streams.InMemoryRandomAccessStream"), streamId);
    Held<IStream> bytes = made<IStream>(
        [this](IStream** made) { return CreateStreamOverRandomAccessStream(forPdf.get(), IID_PPV_ARGS(made)); });

    void rewind() const { check(bytes->Seek({}, STREAM_SEEK_SET, nullptr)); }
};

}  // namespace

struct Document::Reader {
    Memory memory;
    Held<Pdf> pdf;

    Held<Page> page(int index) const {
        return made<Page>([&](Page** page) { return pdf->page(UINT32(index), page); });
    }
};

Document::Document(const QByteArray& bytes) {
    RoInitialize(RO_INIT_MULTITHREADED);  // once a thread; where it is done already, that holds
    reader_ = std::make_unique<Reader>();
    const Memory& memory = reader_->memory;
    check(memory.bytes->Write(bytes.data(), ULONG(bytes.size()), nullptr));
    memory.rewind();
    const Name name{L"Windows.Data.Pdf.PdfDocument"};
    const auto pdfs = made<Pdfs>(
        [&](Pdfs** made) { return RoGetActivationFactory(name.string, pdfsId, reinterpret_cast<void**>(made)); });
    const auto loading = made<Work>([&](Work** work) { return pdfs->load(memory.forPdf.get(), work); });
    reader_->pdf.reset(static_cast<Pdf*>(finished(loading)));
    if (pages() == 0) throw std::runtime_error{"a damaged PDF"};
}

Document::~Document() = default;

int Document::pages() const {
    UINT32 count = 0;
    check(reader_->pdf->pages(&count));
    return int(count);
}

QSizeF Document::size(int page) const {
    Area area{};
    check(reader_->page(page)->size(&area));
    return QSizeF{area.width, area.height} * 72 / 96;
}

QImage Document::draw(int page, QSize pixels) const {
    const auto options = as<PageOptions>(*newObject(L"Windows.Data.Pdf.PdfPageRenderOptions"), optionsId);
    check(options->setWidth(UINT32(pixels.width())));
    check(options->setHeight(UINT32(pixels.height())));
    const Memory drawn;
    const auto source = reader_->page(page);
    finished(made<Work>([&](Work** work) { return source->drawWith(drawn.forPdf.get(), options.get(), work); }));

    STATSTG about{};
    check(drawn.bytes->Stat(&about, STATFLAG_NONAME));
    drawn.rewind();
    QByteArray png{qsizetype(about.cbSize.QuadPart), '\0'};
    check(drawn.bytes->Read(png.data(), ULONG(png.size()), nullptr));
    return QImage::fromData(png);
}
