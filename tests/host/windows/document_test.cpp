/*
 * Runs Document against a small imitation of the Windows PDF interfaces. The functions at the end
 * take the place of the system's own and hand out the first objects: Reader loads the bytes and
 * gives TwoPages, whose pages draw a PNG into a SharedMemory. Results arrive through FinishedWork,
 * which has to be asked for its state first. Each imitation counts itself, so the test can also
 * tell whether Document lets go of everything.
 */
#include "host/plugins/printing/document.h"

#include <gtest/gtest.h>
#include <shlwapi.h>
#include <atomic>
#include <QBuffer>
#include <QPainter>

#include "host/plugins/printing/windows/pdf.h"
#include "host/windows/com.h"

// Wine has no Windows.Data.Pdf: this stands for it. It knows one document of two pages, draws a black lower half, and
// enlarges everything by half like a screen at 150 %.

namespace {

std::atomic<int> living = 0;

// Holds the reference counting that the imitations share. The destructor is virtual because
// Release deletes through this base and must still reach members such as a SharedMemory's stream.
template <class Interface>
struct Part : Interface {
    Part() { ++living; }
    virtual ~Part() { --living; }
    ULONG __stdcall AddRef() override { return ++holders; }
    ULONG __stdcall Release() override {
        // The count is copied first, because holders is gone once the object has deleted itself.
        const ULONG left = --holders;
        if (left == 0) delete this;
        return left;
    }
    // Whatever interface is asked for, the object answers as its one own. That holds only while
    // callers ask for nothing else, and so FinishedWork has its own version.
    HRESULT __stdcall QueryInterface(REFIID, void** found) override {
        AddRef();
        *found = static_cast<Interface*>(this);
        return S_OK;
    }
    HRESULT __stdcall GetIids(ULONG*, IID**) override { return E_NOTIMPL; }
    HRESULT __stdcall GetRuntimeClassName(HSTRING*) override { return E_NOTIMPL; }
    HRESULT __stdcall GetTrustLevel(TrustLevel*) override { return E_NOTIMPL; }

    // Starts at one, since whoever receives a new object already holds it and releases it without
    // a call to AddRef.
    std::atomic<ULONG> holders = 1;
};

struct SharedMemory : Part<IInspectable> {
    Held<IStream> bytes{SHCreateMemStream(nullptr, 0)};
};

// Says Started to the first two questions and Completed from the third on, so a caller that asks
// once and goes ahead is caught.
struct WorkState : Part<IAsyncInfo> {
    HRESULT __stdcall get_Id(UINT32*) override { return E_NOTIMPL; }
    HRESULT __stdcall get_Status(AsyncStatus* status) override {
        *status = asked++ < 2 ? Started : Completed;
        return S_OK;
    }
    HRESULT __stdcall get_ErrorCode(HRESULT*) override { return E_NOTIMPL; }
    HRESULT __stdcall Cancel() override { return E_NOTIMPL; }
    HRESULT __stdcall Close() override { return E_NOTIMPL; }

    int asked = 0;
};

struct FinishedWork : Part<Work> {
    explicit FinishedWork(IUnknown* result, HRESULT outcome = S_OK) : result{result}, outcome{outcome} {}
    // The one other interface wanted of a piece of work is its state. Each query makes a new one,
    // which belongs to the caller and starts counting from zero again.
    HRESULT __stdcall QueryInterface(REFIID, void** found) override {
        *found = new WorkState;
        return S_OK;
    }
    HRESULT __stdcall setCompleted(void*) override { return E_NOTIMPL; }
    HRESULT __stdcall completed(void**) override { return E_NOTIMPL; }
    // The result is passed on without AddRef: its single reference goes to the caller, so it can
    // be fetched only once.
    HRESULT __stdcall results(void** made) override {
        *made = result;
        return outcome;
    }

    IUnknown* result;
    HRESULT outcome;
};

struct Options : Part<PageOptions> {
    HRESULT __stdcall source(void*) override { return E_NOTIMPL; }
    HRESULT __stdcall setSource(float, float, float, float) override { return E_NOTIMPL; }
    HRESULT __stdcall width(UINT32*) override { return E_NOTIMPL; }
    HRESULT __stdcall setWidth(UINT32 width) override { return size.setWidth(int(width)), S_OK; }
    HRESULT __stdcall height(UINT32*) override { return E_NOTIMPL; }
    HRESULT __stdcall setHeight(UINT32 height) override { return size.setHeight(int(height)), S_OK; }

    QSize size;
};

struct HalfBlackPage : Part<Page> {
    HRESULT __stdcall draw(IUnknown*, Work**) override { return E_NOTIMPL; }
    // The casts hold because the streams and options come from RoActivateInstance below. Sizes
    // grow by half: 40 by 20 becomes 60 by 30, black from row 15 down. The rectangle reaches past
    // the lower edge and is clipped there.
    HRESULT __stdcall drawWith(IUnknown* stream, IUnknown* options, Work** work) override {
        QImage image{static_cast<Options*>(options)->size * 1.5, QImage::Format_ARGB32};
        image.fill(Qt::transparent);
        QPainter{&image}.fillRect(0, image.height() / 2, image.width(), image.height(), Qt::black);
        QBuffer png;
        image.save(&png, "png");
        static_cast<SharedMemory*>(stream)->bytes->Write(png.data().data(), ULONG(png.size()), nullptr);
        *work = new FinishedWork{nullptr};
        return S_OK;
    }
    HRESULT __stdcall prepare(Work**) override { return E_NOTIMPL; }
    HRESULT __stdcall index(UINT32*) override { return E_NOTIMPL; }
    // The test expects 150 by 75 for this, three quarters of each side: from 96 units an inch to
    // 72.
    HRESULT __stdcall size(Area* area) override {
        *area = {200, 100};
        return S_OK;
    }
};

struct TwoPages : Part<Pdf> {
    HRESULT __stdcall page(UINT32 index, Page** page) override {
        if (index > 1) return E_INVALIDARG;
        *page = new HalfBlackPage;
        return S_OK;
    }
    HRESULT __stdcall pages(UINT32* count) override {
        *count = 2;
        return S_OK;
    }
};

struct Reader : Part<Pdfs> {
    HRESULT __stdcall loadFile(IUnknown*, Work**) override { return E_NOTIMPL; }
    HRESULT __stdcall loadLockedFile(IUnknown*, HSTRING, Work**) override { return E_NOTIMPL; }
    // Reading starts where the stream stands, so whoever wrote the document must have wound it
    // back. Content that isn't a PDF fails in the work's results, not in this call. With fewer
    // than five bytes the rest of start stays zero and doesn't match.
    HRESULT __stdcall load(IUnknown* stream, Work** work) override {
        char start[5]{};
        static_cast<SharedMemory*>(stream)->bytes->Read(start, sizeof start, nullptr);
        const bool isPdf = std::string_view{start, sizeof start} == "%PDF-";
        *work = isPdf ? new FinishedWork{new TwoPages} : new FinishedWork{nullptr, E_FAIL};
        return S_OK;
    }
};

}  // namespace

extern "C" {

HRESULT __stdcall RoInitialize(int) { return S_OK; }
// The handle is the text's own address, not a copy. The text must therefore outlive it and end in
// a zero, and there is nothing to free on deletion.
HRESULT __stdcall WindowsCreateString(const wchar_t* text, UINT32, HSTRING* string) {
    *string = reinterpret_cast<HSTRING>(const_cast<wchar_t*>(text));
    return S_OK;
}
HRESULT __stdcall WindowsDeleteString(HSTRING) { return S_OK; }

// An unknown name leaves made untouched, so the caller must have set it to null for the error to
// be returned.
HRESULT __stdcall RoActivateInstance(HSTRING kind, IInspectable** made) {
    const std::wstring_view name = reinterpret_cast<const wchar_t*>(kind);
    if (name == L"Windows.Storage.Streams.InMemoryRandomAccessStream") *made = new SharedMemory;
    if (name == L"Windows.Data.Pdf.PdfPageRenderOptions") *made = new Options;
    return *made ? S_OK : REGDB_E_CLASSNOTREG;
}
HRESULT __stdcall RoGetActivationFactory(HSTRING kind, REFIID id, void** made) {
    EXPECT_EQ(std::wstring_view{reinterpret_cast<const wchar_t*>(kind)}, L"Windows.Data.Pdf.PdfDocument");
    EXPECT_TRUE(id == pdfsId);
    *made = new Reader;
    return S_OK;
}
// Gives out the very stream inside the SharedMemory, so both sides share its bytes and its
// position.
HRESULT __stdcall CreateStreamOverRandomAccessStream(IUnknown* stream, REFIID id, void** made) {
    return static_cast<SharedMemory*>(stream)->bytes->QueryInterface(id, made);
}

}  // extern "C"

TEST(WindowsDocument, IsReadAndDrawnByWindowsItself) {
    {
        const Document document{"%PDF-1.4"};
        EXPECT_EQ(document.pages(), 2);
        EXPECT_EQ(document.size(1), QSizeF(150, 75));
        const QImage page = document.draw(1, {40, 20});
        ASSERT_EQ(page.size(), QSize(60, 30));
        // Row 5 lies above the black half and row 25 within it. What the page leaves unpainted
        // stays transparent.
        EXPECT_EQ(page.pixelColor(30, 5).alpha(), 0);
        EXPECT_EQ(page.pixelColor(30, 25), Qt::black);
        // Pages count from zero, so 2 is one past the last.
        EXPECT_THROW(document.draw(2, {40, 20}), std::exception);
        EXPECT_THROW(Document{"<html>"}, std::exception);
    }
    // Counted after the block, when document and the failed attempts are gone. Anything above zero
    // is a reference that was never released.
    EXPECT_EQ(living, 0);
}
