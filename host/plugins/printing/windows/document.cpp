#include "host/plugins/printing/document.h"

#include <roapi.h>
#include <winstring.h>

#include "host/plugins/printing/windows/pdf.h"
#include "host/windows/com.h"

namespace {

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
    const auto state = as<IAsyncInfo>(*work, __uuidof(IAsyncInfo));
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

// The same bytes in two forms: the one that Windows.Data.Pdf reads and writes, and a usual stream.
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
    RoInitialize(RO_INIT_MULTITHREADED);  // every thread needs this once, and a second call does no harm
    reader_ = std::make_unique<Reader>();
    const Memory& memory = reader_->memory;
    for (qsizetype done = 0; done < bytes.size();) {
        ULONG written = 0;
        check(memory.bytes->Write(bytes.data() + done, ULONG(bytes.size() - done), &written));
        if (written == 0) throw std::runtime_error{"no room for the document"};
        done += written;
    }
    memory.bytes->Commit(STGC_DEFAULT);  // the other form may lack what was written last; a failure shows in reading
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
