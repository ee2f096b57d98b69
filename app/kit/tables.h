#pragma once

#include "engine/views/layout.h"

// Records in columns, for wide windows.

template <class R>
struct TableColumn {
    QString title;
    std::function<QString(const R&)> text = {};
    std::function<View(const R&)> cell = {};  // instead of a text
    double share = 1;                         // of the width that fixed columns leave
    std::optional<double> width = {};
    bool isAmount = false;     // at the end, figures of equal width
    double minTableWidth = 0;  // left out of narrower tables
};

template <class R>
struct DataTableView {
    std::vector<TableColumn<R>> columns;
    std::vector<R> rows;
    std::function<void(const R&)> onRowTap = {};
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
    bool operator==(const SimpleTable&) const = default;
    View build(Context& context) const;
};

// ---

// A table whose rows are known by number.
struct TableFrame {
    struct Heading {
        QString title;
        double share = 1;
        std::optional<double> width = {};
        bool isAtEnd = false;
        double minTableWidth = 0;
    };
    std::vector<Heading> headings;
    int rowCount = 0;
    std::function<View(int row, int column)> cell;
    std::function<void(int row)> onRowTap = {};
    std::vector<quint64> ids = {};  // keep what a row holds when rows come, go or move
    View build(Context& context) const;
};
View tableText(const QString& text, bool isAmount);

template <class R>
View DataTableView<R>::build(Context&) const {
    const auto shown = std::make_shared<const DataTableView>(*this);
    TableFrame frame{.rowCount = int(rows.size()), .cell = [shown](int row, int column) {
                         const TableColumn<R>& own = shown->columns[column];
                         const R& record = shown->rows[row];
                         return own.cell ? own.cell(record) : tableText(own.text(record), own.isAmount);
                     }};
    for (const TableColumn<R>& column : columns)
        frame.headings.push_back({column.title, column.share, column.width, column.isAmount, column.minTableWidth});
    if constexpr (requires(const R& record) { quint64(record.id); })
        for (const R& record : rows) frame.ids.push_back(quint64(record.id));
    if (onRowTap) frame.onRowTap = [shown](int row) { shown->onRowTap(shown->rows[row]); };
    return frame;
}
