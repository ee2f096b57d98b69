#include "app/shop/counter/device_selection.h"
#include "app/shop/counter/sale_client_picker.h"
#include "app/shop/counter/sale_detail.h"
#include "app/shop/counter/sale_form.h"
#include "app/shop/counter/sale_line_editor.h"
#include "app/shop/counter/sale_views.h"
#include "app/shop/counter/stock_aids.h"
#include "app/shop/counter/trade_in.h"

// Each goes as soon as its own file has it; the last one takes this file along.
Task<std::optional<BasketLine>> openSaleLineEditor(Context, LineToEdit) { co_return std::nullopt; }
Task<std::optional<TradeInDeal>> openTradeInEditor(Context, qint64, std::optional<TradeInDeal>) {
    co_return std::nullopt;
}
Task<bool> openTradeInStockEntry(Context, TradeInPhone) { co_return false; }
Task<std::optional<std::vector<AppareilModel>>> openDevicePicker(Context, QString, std::vector<AppareilModel>) {
    co_return std::nullopt;
}
Task<std::optional<ClientModel>> openSaleClientPicker(Context) { co_return std::nullopt; }
Task<std::optional<VenteModel>> openSaleForm(Context, SaleFormStart) { co_return std::nullopt; }
Task<void> openSaleDetail(Context, qint64) { co_return; }
View SaleStatusBadge::build(Context&) const { return {}; }
View SaleRow::build(Context&) const { return {}; }
Task<std::optional<SaleResultChoice>> openSaleResult(Context, VenteModel) { co_return std::nullopt; }
Task<std::optional<QString>> openDocumentChoice(Context, VenteModel) { co_return std::nullopt; }
class InStockModelPanel::State : ViewState<InStockModelPanel> {
    View build(Context&) override { return {}; }
};
OpenedPart InStockModelPanel::open() { return openState<InStockModelPanel>(); }
