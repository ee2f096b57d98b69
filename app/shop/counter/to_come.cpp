#include "app/shop/counter/sale_detail.h"
#include "app/shop/counter/sale_views.h"

// Each goes as soon as its own file has it; the last one takes this file along.
Task<void> openSaleDetail(Context, qint64) { co_return; }
View SaleStatusBadge::build(Context&) const { return {}; }
View SaleRow::build(Context&) const { return {}; }
Task<std::optional<SaleResultChoice>> openSaleResult(Context, VenteModel) { co_return std::nullopt; }
Task<std::optional<QString>> openDocumentChoice(Context, VenteModel) { co_return std::nullopt; }
