/*
 * Shows a sample document as sheets of paper, with a choice of format and a button to print it.
 * State fetches the document once it is opened, then has the platform draw it page by page, and
 * each page appears as soon as it is ready. Changing the format rearranges the drawn pages without
 * fetching or drawing again, and printing reuses the fetched bytes. openSamplePreview puts the
 * page up for any sample, and openInvoiceTemplatePreview does so for the shop's own invoice.
 */
#include "app/core/openers.h"

#include <QPageSize>
#include <QPainter>

#include "app/kit/chips.h"
#include "app/kit/screen.h"
#include "app/shop/parts/pdf_document.h"
#include "app/shop/services/documents.h"
#include "engine/channels/channel_names.h"

namespace {

constexpr double widestPage = 720;
constexpr int mostPages = 10;  // a sample has one or two, and each of them takes 12 MB

// A page on a sheet of paper. Like a printer, it puts the whole page into the upper left corner.
struct Sheet {
    QImage page;
    QPageSize::PageSizeId format = QPageSize::A4;
    double width = 0;  // the width of the page; the sheet is large enough for it

    View build(Context& context) const {
        const QSizeF size = QSizeF{page.size()} * (width / page.width());
        const QSizeF paper = QPageSize::size(format, QPageSize::Point);
        // The sheet takes the larger of the two ratios, so that the page fits both ways and keeps
        // its own size. An A4 page (595 by 842) on Letter (612 by 792) needs 842 / 792 = 1.063,
        // which makes the sheet about 1.09 times as wide as the page.
        const QSizeF sheet = paper * std::max(size.width() / paper.width(), size.height() / paper.height());
        const auto paint = [page = page, size](QPainter& painter, const QRectF& bounds) {
            painter.setRenderHint(QPainter::SmoothPixmapTransform);
            painter.drawImage(QRectF{bounds.topLeft(), size}, page);
        };
        return Box{.padding = 1,
                   .fill = Qt::white,
                   .border = {themeOf(context).border},
                   .child = Painted{.size = sheet, .paint = paint}};
    }
};

struct TemplatePreview {
    SamplePreview sample;
    class State;
};

class TemplatePreview::State : public ViewState<TemplatePreview> {
    void opened() override { start(load()); }

    Task<void> load() {
        // A new attempt starts without the pages of the last one, which might have failed halfway.
        pages_.clear();
        become({.isLoading = true});
        LoadState outcome;
        try {
            document_ = co_await view().sample.fetch(providers());
            // The number of pages is known only after the first one is drawn, so the count starts
            // at 1 and each drawing corrects it. The loop also ends when the screen is left.
            for (int page = 0, count = 1; page < std::min(count, mostPages) && isShown(); ++page)
                count = co_await draw(document_, page);
        } catch (...) {
            outcome.error = failureMessage(std::current_exception(), view().sample.failure);
        }
        // On success the outcome is still the empty state, which build takes as finished. After a
        // failure the pages drawn so far stay, with the error below them.
        become(outcome);
    }

    // Draws one page, and gives the number of pages in the document.
    Task<int> draw(QByteArray document, int page) {
        constexpr int pixels = int(2 * widestPage);  // twice as many pixels keep small letters sharp
        const Json drawn =
            co_await askPlatform(printingChannel, "draw", {{"document", document}, {"page", page}, {"width", pixels}});
        const auto bytes = drawn.at("pixels").get<QByteArray>();
        const QImage picture{reinterpret_cast<const uchar*>(bytes.constData()), drawn.at("width").get<int>(),
                             drawn.at("height").get<int>(), QImage::Format_RGB32};
        // The picture merely refers to the bytes, which are gone when this function ends. The copy
        // has pixels of its own.
        pages_.push_back(picture.copy());
        if (isShown()) rebuild();
        co_return drawn.at("pages").get<int>();
    }

    Task<void> print() {
        const auto busy = markMeanwhile(isPrinting_);
        co_await printDocument(context(), view().sample.documentName, shown(document_));
    }
    // Wraps bytes that are already here as a task, so that printing doesn't fetch them again. The
    // parameter is a value because the coroutine has to own it.
    static Task<QByteArray> shown(QByteArray document) { co_return document; }

    void become(LoadState state) {
        state_ = std::move(state);
        if (isShown()) rebuild();
    }

    View build(Context&) override {
        const View rest = state_ == LoadState{} ? View{} : whileLoading(state_, [this] { start(load()); });
        const View content = Column{.gap = gap16, .children = {formats(), sheets(), rest}};
        // As long as no page is drawn, the loading state or the error stands alone. This also
        // keeps the print button away until there is a document.
        return TitledSection{.title = view().sample.title, .body = pages_.empty() ? rest : PageBody{content}};
    }

    View formats() {
        const SegmentTabs choice{
            .labels = {"A4", "Letter"}, .selected = format_ == QPageSize::A4 ? 0 : 1, .onChanged = [this](int chosen) {
                format_ = chosen == 0 ? QPageSize::A4 : QPageSize::Letter;
                rebuild();
            }};
        const AppButton print{.label = "Imprimer",
                              .look = ButtonLook::Outline,
                              .icon = "printer",
                              .isBusy = isPrinting_,
                              .onTap = [this] { start(this->print()); }};
        return Row{.along = Along::Spread, .children = {choice, print}};
    }

    View sheets() const {
        return Measured{[pages = pages_, format = format_](Context&, QSizeF room) {
            constexpr double widestSheet = 1.1;  // there is room for both formats, so that the page keeps its size
            // The division leaves room for the wider sheet in either format, at most about 1.09
            // times the page. With a room of 660 the page is 600 wide, and from 792 on it stays at
            // 720.
            const double width = std::min(room.width() / widestSheet, widestPage);
            Column sheets{.gap = gap16, .across = Across::Center};
            for (const QImage& page : pages) sheets.children.push_back(Sheet{page, format, width});
            return sheets;
        }};
    }

    QByteArray document_;
    std::vector<QImage> pages_;
    bool isPrinting_ = false;
    LoadState state_;
    QPageSize::PageSizeId format_ = QPageSize::A4;
};

}  // namespace

Task<void> openSamplePreview(Context from, SamplePreview sample) {
    co_await pushPage(from, TemplatePreview{std::move(sample)});
}

Task<void> openInvoiceTemplatePreview(Context from) {
    const QString title = "Aperçu de ma facture";
    // The same words serve as the title of the page and as the name of the document.
    return openSamplePreview(from, {title, title, fetchSamplePdf});
}
