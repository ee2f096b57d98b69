#pragma once

#include "app/kit/text_format.h"
#include "engine/views/layout.h"
#include "engine/views/text.h"

// Records in columns, for wide windows.

template <class R>
struct TableColumn {
    QString title;
    std::function<QString(const R&)> text = {};
    std::function<std::optional<double>(const R&)> amount = {};  // or francs, in one size for the whole column
    std::function<TextStyle(const R&)> look = {};                // of either, where records differ in it
    std::function<View(const R&)> cell = {};                     // or anything else
    double share = 1;                                            // of the room that is left once all can be read
    std::optional<double> width = {};                            // names and amounts need none
    double leastWidth = 0;                                       // where there isn't room for all, if it can be less
    bool isAmount = false;  // at the end, figures of equal width: every `amount` is one
    int givesWay = 0;       // where there isn't room for all, 1 is left out first, then 2. Without it a column stays.
};

template <class R>
using SharedRecords = std::shared_ptr<const std::vector<R>>;

template <class R>
struct DataTableView {
    std::vector<TableColumn<R>> columns;
    SharedRecords<R> rows;
    std::function<void(const R&)> onRowTap = {};

    DataTableView without(const QStringList& titles) const {
        DataTableView narrower = *this;
        std::erase_if(narrower.columns, [&titles](const auto& column) { return titles.contains(column.title); });
        return narrower;
    }
    View build(Context& context) const;
};

// A cell of two lines: a name, and what there is to say of it.
struct TableName {
    QString name, note = {};
    bool operator==(const TableName&) const = default;
    View build(Context& context) const;
};

// A small table of texts: the first column at the start, the others at the end.
struct SimpleTable {
    std::vector<QString> headings;
    std::vector<double> shares;
    std::vector<std::vector<QString>> rows;
    QString emptyText;
    std::vector<QString> notes = {};  // below the first cells
    bool operator==(const SimpleTable&) const = default;
    View build(Context& context) const;
};

// ---

// Provided around a table while its rows are on their way: the table is drawn with so many empty ones.
struct RowsToCome {
    int count = 0;
    bool operator==(const RowsToCome&) const = default;
};

// A table whose rows are known by number.
struct TableFrame {
    struct Heading {
        QString title, longestAmount = {};  // which it has to have room for
        double share = 1;
        std::optional<double> width = {};
        double leastWidth = 0;
        bool isAtEnd = false;
        int givesWay = 0;
        bool isMeasured() const { return !longestAmount.isEmpty(); }
    };
    std::vector<Heading> headings;
    int rowCount = 0;
    std::function<View(int row, int column)> cell;
    std::function<void(int row)> onRowTap = {};
    std::vector<quint64> ids = {};  // keep what a row holds when rows come, go or move
    View build(Context& context) const;
};
View tableText(const QString& text, TextStyle look, bool isAmount, const QString& longest = {});
QString longestAmount(double least, double most);

template <class R>
View DataTableView<R>::build(Context&) const {
    const auto shown = std::make_shared<const DataTableView>(*this);
    std::vector<QString> longest;
    for (const TableColumn<R>& column : columns) {
        double least = 0, most = 0;
        if (column.amount)
            for (const R& record : *rows) {
                const double amount = column.amount(record).value_or(0);
                least = std::min(least, amount), most = std::max(most, amount);
            }
        longest.push_back(column.amount ? longestAmount(least, most) : QString{});
    }
    TableFrame frame{.rowCount = int(rows->size()), .cell = [shown, longest](int row, int column) {
                         const TableColumn<R>& own = shown->columns[column];
                         const R& record = (*shown->rows)[row];
                         if (own.cell) return own.cell(record);
                         const TextStyle look = own.look ? own.look(record) : TextStyle{};
                         if (!own.amount) return tableText(own.text(record), look, own.isAmount);
                         return tableText(formatMoney(own.amount(record)), look, true, longest[column]);
                     }};
    for (const TableColumn<R>& column : columns)
        frame.headings.push_back({column.title, column.width ? QString{} : longest[frame.headings.size()], column.share,
                                  column.width, column.leastWidth, column.isAmount || column.amount, column.givesWay});
    if constexpr (requires(const R& record) { quint64(record.id); })
        for (const R& record : *rows) frame.ids.push_back(quint64(record.id));
    if (onRowTap) frame.onRowTap = [shown](int row) { shown->onRowTap((*shown->rows)[row]); };
    return frame;
}
