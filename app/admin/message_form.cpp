/*
 * Lets an administrator write a message to all sellers or to one account. Both entry points open
 * the same sheet, and an absent account means everybody. send() checks the text, asks a question
 * if one is due, saves through form_ and closes the sheet with a text, which write() then shows as
 * a toast on the page below.
 */
#include "app/admin/pages.h"
#include "app/admin/services/messages.h"
#include "app/kit/form_sheet.h"
#include "app/kit/toast.h"

namespace {

constexpr auto allSellers = "Tous les vendeurs";

// simplified() turns line breaks and runs of spaces into single spaces, so the quote fits in a
// sentence. A text of 80 characters stays whole; one of 81 is cut to 80, and trimmed so that no
// space stands before the ellipsis.
QString shortened(const QString& text) {
    constexpr int longest = 80;
    const QString line = text.simplified();
    return line.size() > longest ? line.left(longest).trimmed() + "…" : line;
}

// Before it sends, the form asks whether everybody should get the message, or whether one user should get it again.
std::optional<Question> questionBefore(const Providers& providers, const SellerMessage& message) {
    // Comes first because the doubt matters for both kinds of message. For all sellers this
    // question replaces the usual one, so there are never two in a row.
    if (const auto earlier = messageInDoubt(providers, message.account))
        return Question{.title = "Envoyer quand même ?",
                        .message = "Tolvi n’a pas confirmé l’envoi de « " + shortened(*earlier) +
                                   " » : ce message est peut-être déjà arrivé. Demandez d’abord s’il l’est.",
                        .confirmLabel = "Envoyer quand même",
                        .isDestructive = true};
    if (message.account) return std::nullopt;
    return Question{.title = "Envoyer à tous les vendeurs ?",
                    .message = "Chacun le reçoit avec une notification. Un message parti ne se reprend pas.",
                    .confirmLabel = "Envoyer à tous",
                    .isDestructive = true};  // so that Enter pressed twice doesn't answer it
}

struct MessageForm {
    std::optional<qint64> account = {};  // absent when the message goes to all sellers
    QString name = {};
    class State;
};

class MessageForm::State final : public ViewState<MessageForm> {
    Task<void> send() {
        // Built once, before the awaits, so that the message asked about is the one sent. The text
        // is trimmed first, so spaces alone count as empty.
        const SellerMessage message{view().account, text_.trimmed()};
        if (!form_.accepts({{text_, message.text.isEmpty() ? "Écrivez le message avant de l’envoyer." : ""}}))
            co_return;
        const auto question = questionBefore(providers(), message);
        if (question && (!co_await showConfirmDialog(context(), *question) || !isShown())) co_return;
        const auto told = co_await form_.save([this, message] { return sendMessage(providers(), message); });
        // Without a result the sheet stays open and keeps the text. An empty answer from the
        // service gets a standard sentence.
        if (told && isShown()) closeOverlay(context(), told->isEmpty() ? QString{"Message envoyé."} : *told);
    }

    View build(Context&) override {
        const std::function<void()> onSend = [this] { start(send()); };
        const View text =
            LabelledTextField{.label = "Message", .control = text_, .hint = "Salam, …", .takesFocus = true, .lines = 5};
        return FormSheet{
            .title = view().account ? "Écrire à " + view().name : QString{"Message aux vendeurs"},
            .subtitle = "Il arrive dans « Support Tolvi », avec une notification.",
            .fields = {view().account ? View{} : FieldWithError{.label = "À qui", .field = Text{allSellers}}, text},
            .form = &form_,
            .onSave = onSend,
            .actions = {{.label = "Envoyer", .icon = "send", .isBusy = form_.isSaving(), .onTap = onSend}}};
    }

    // Must stay above text_, which is built from it: members are initialised in the order of their
    // declaration.
    FormState form_{[this] { rebuild(); }};
    const FormText text_{form_, "contenu"};
};

Task<void> write(Context from, MessageForm form) {
    const auto told = co_await showAdaptiveSheet<QString>(from, form, {.dialogWidth = 440});
    // No value means that the sheet closed without sending, and then there is nothing to tell.
    if (told) showToast(from, {*told});
}

}  // namespace

Task<void> writeToAllSellers(Context from) { return write(from, {}); }
Task<void> writeToAccount(Context from, qint64 id, QString name) { return write(from, {id, name}); }
