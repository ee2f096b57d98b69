/*
 * Shows the stock entries that wait on this device, lets their authors send, correct or delete
 * them, and sends them by itself in the background. The banner and its sheet read the same
 * provider, and both send through sendAndTell, which tells the outcome in a toast.
 * PendingEntriesSending draws nothing: it tries again on a timer, on a change of user, when the
 * connection returns and when the window becomes active. An entry is either pending or refused,
 * and that decides which buttons and words it gets.
 */
#include "app/shop/stock/pending_entries.h"

#include <QGuiApplication>

#include "app/core/offline_cache.h"
#include "app/kit/form_sheet.h"
#include "app/kit/quantity_field.h"
#include "app/kit/screen.h"
#include "app/shop/services/stock_entry_queue.h"

namespace {

using Entries = std::vector<PendingStockEntry>;

// A list that is not loaded yet looks like an empty one, so the banner stays away instead of
// showing a loading state.
Entries knownEntries(Context& context) {
    const auto& entries = context.watch(pendingEntriesProvider);
    return entries.hasData() ? *entries : Entries{};
}
qint64 countPending(const Entries& entries) { return std::ranges::count_if(entries, &PendingStockEntry::isPending); }

// Without a session no entry is anyone's own, so the rows then offer no buttons.
bool isOwn(const Providers& providers, const PendingStockEntry& entry) {
    const auto& session = providers.read(sessionProvider).session;
    return session && entry.isBy(session->utilisateur.id);
}
// Takes the list by value and thins out that copy; the list in the provider stays whole.
Entries ownEntries(const Providers& providers, Entries entries) {
    std::erase_if(entries, [&](const PendingStockEntry& entry) { return !isOwn(providers, entry); });
    return entries;
}
QString authorOf(const PendingStockEntry& entry) { return entry.userName.value_or("un collègue"); }
// Names each author once, in the order of their first entry: two entries by one colleague and one
// by another give two names.
QString authorsOf(const Entries& entries) {
    QStringList authors;
    for (const PendingStockEntry& entry : entries) authors += authorOf(entry);
    authors.removeDuplicates();
    return authors.join(", ");
}

// --- sending, as the user asks for it

Toast outcomeOf(const SentEntries& sent, const Entries& left) {
    // The order of these tests matters. Anything that has arrived is told as success, even if
    // other entries are left; the later lines may therefore assume that nothing arrived.
    if (sent.arrived > 0) return {formatCountOf(sent.arrived, "entrée") + " envoyée" + (sent.arrived > 1 ? "s." : ".")};
    if (left.empty()) return {"Rien à envoyer."};
    // Entries are left but none is pending, so all of them are refused, and trying again without a
    // correction would not help.
    if (countPending(left) == 0) return {.title = "Refusée par Tolvi : à corriger.", .isFailure = true};
    // Nothing arrived, nothing failed, and yet something is still pending: this is taken to mean
    // that another window is sending.
    if (!sent.failure) return {"L’envoi est en cours dans une autre fenêtre."};
    // A status code means that the service has answered, so the network can't be blamed. Without
    // one the failure counts as a missing connection.
    const char* reason = sent.failure->statusCode ? "Tolvi ne l’accepte pas pour l’instant" : "Toujours pas de réseau";
    return {.title = reason + QString{" : nouvel essai dans une minute."}, .isFailure = true};
}

// Receives the sending as a task, so that plain sending and sending a corrected entry share the
// same messages. Standard exceptions end here as a toast, and callers need no handling of their
// own.
Task<void> sendAndTell(Context from, Task<SentEntries> sending) {
    try {
        const SentEntries sent = co_await sending;
        // The list is loaded after the sending, because the outcome depends on what is still
        // there. Only the user's own entries are judged; those of colleagues would otherwise look
        // like unsent ones.
        const Entries left = co_await from.providers().load(pendingEntriesProvider);
        if (from.isShown()) showToast(from, outcomeOf(sent, ownEntries(from, left)));
    } catch (const std::exception&) {
        const QString message =
            failureMessage(std::current_exception(),
                           "L’envoi ne peut pas être noté : libérez de la place sur le disque, puis réessayez.");
        if (from.isShown()) showToast(from, {.title = message, .isFailure = true});
    }
}

// --- correcting what was refused

// A form that corrects a refused entry. It gives the body to be sent, or null when nothing is left of the entry.
struct CorrectEntrySheet {
    PendingStockEntry entry;
    class State;
};

// Works on copies of the quantity and the devices taken from the entry's body. The entry itself
// stays as it is, and closing the sheet without saving changes nothing.
class CorrectEntrySheet::State final : public ViewState<CorrectEntrySheet> {
    void opened() override {
        const Json& body = view().entry.body;
        setQuantity(wholeNumber(jsonAt(body, "quantite")).value_or(0));
        devices_ = objectsIn(jsonAt(body, "imeis"));
        // Remembers that the entry named devices at the start. Goods without numbers also have an
        // empty list, and only this flag tells them from an entry whose devices have all been
        // taken out.
        hasDevices_ = !devices_.empty();
    }

    qint64 quantity() const { return quantity_.number().value_or(0); }
    void setQuantity(qint64 quantity) { quantity_.setText(QString::number(quantity)); }
    static QString numberOf(const Json& device) { return jsonText(jsonAt(device, "numero")); }
    // All three conditions are needed: a quantity of 0 alone is a typing error to be refused, and
    // an empty list with a quantity of 2 can still be sent.
    bool isNothingLeft() const { return hasDevices_ && devices_.empty() && quantity() == 0; }

    // The quantity counted this device, too. So it falls by one, unless the user has corrected it already.
    void takeOut(const QString& number) {
        noteEntry(context());
        // Compared before the device is erased. With 3 devices and a quantity of 3, the quantity
        // becomes 2. If the user had already lowered it to 2, the test fails and it stays at 2,
        // which fits the two devices left.
        if (quantity() >= std::ssize(devices_)) setQuantity(quantity() - 1);
        std::erase_if(devices_, [number](const Json& device) { return numberOf(device) == number; });
        rebuild();
    }

    View build(Context& context) override {
        // The same button changes its meaning with the state: once nothing is left, it closes the
        // sheet with null instead of checking and sending. The rebuild after each removal keeps
        // label and action together.
        FormSheet sheet{
            .title = "Corriger l’entrée",
            .subtitle = view().entry.refusal.value_or(QString{}),
            .form = &form_,
            .saveLabel = isNothingLeft() ? "Abandonner l’entrée" : "Renvoyer",
            .onSave = [this] { isNothingLeft() ? closeOverlay(this->context(), Json{}) : start(sendBack()); }};
        sheet.fields = {QuantityField{.label = "Quantité", .control = quantity_}};
        if (!devices_.empty()) sheet.fields.push_back(declaredDevices(themeOf(context)));
        return sheet;
    }

    View declaredDevices(const Theme& theme) {
        std::vector<View> rows;
        for (const Json& device : devices_) {
            const QString number = numberOf(device);
            const View remove = IconOnlyButton{.icon = "trash-2",
                                               .label = "Retirer " + number,
                                               .look = ButtonLook::DestructiveGhost,
                                               .size = ButtonSize::Small,
                                               .onTap = [this, number] { takeOut(number); }};
            const View row = Row{.gap = gap8, .children = {Expanded{Text{number, {.equalFigures = true}}}, remove}};
            // Keyed by the number, so that the rows below a removed device keep their own state.
            rows.push_back(keyed(number, row));
        }
        const View caption = Text{"IMEI déclarés", {.size = theme.text.small, .weight = 500}};
        rows.insert(rows.begin(), caption);
        return Column{.gap = gap4, .children = std::move(rows)};
    }

    Task<void> sendBack() {
        // The list may be shorter than the quantity but not longer: 3 numbers for a quantity of 2
        // are refused, 2 numbers for a quantity of 3 pass.
        const qint64 declared = std::ssize(devices_);
        const QString tooMany =
            QString{"%1 numéros pour %2 appareil(s) : retirez-en ou augmentez la quantité."}.arg(declared).arg(
                quantity());
        const QString refusal = quantity() < 1          ? "La quantité doit être d’au moins 1."
                                : quantity() < declared ? tooMany
                                                        : "";
        // The form's check comes first and, through the short circuit, the question about an
        // unusual quantity is put only when the numbers are in order.
        if (!form_.accepts({{quantity_, refusal}}) || !co_await isQuantityMeant(context(), quantity_)) co_return;
        // Starts from the original body, so that the fields this sheet doesn't show go back with
        // it. Only the quantity and the devices are replaced.
        Json body = view().entry.body;
        body["quantite"] = quantity();
        body["imeis"] = devices_;
        closeOverlay(context(), withoutEmpty(body));
    }

    std::vector<Json> devices_;
    bool hasDevices_ = false;
    // Declared before quantity_, which is built on it. Its callback redraws the sheet when the
    // form changes.
    FormState form_{[this] { rebuild(); }};
    const FormNumber quantity_{form_, "quantite"};
};

// --- the list

struct PendingEntryRow {
    PendingStockEntry entry;
    std::function<void()> onCorrect, onDelete;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const TextStyle small{.size = theme.text.small, .color = theme.mutedText},
            refused{.size = theme.text.small, .color = theme.destructive};
        const size_t devices = objectsIn(jsonAt(entry.body, "imeis")).size();
        // The leading colons are needed: the new variable has the same name and would otherwise
        // hide the function in its own initialiser.
        const bool isOwn = ::isOwn(context, entry);
        const QString typed = "Saisie " + (isOwn ? "" : "par " + authorOf(entry) + ' ') +
                              formatRelativeTime(entry.createdAt.toLocal()) +
                              (devices > 0 ? " · " + formatCount(devices) + " IMEI" : "");
        const View waits = Text{"Elle attend que cette personne se connecte ici.", small};
        const View state = entry.isPending()
                               ? Text{"En attente", small}
                               : Text{"Refusée", {.size = small.size, .weight = 500, .color = theme.destructive}};
        const View correct =
            AppButton{.label = "Corriger", .look = ButtonLook::Outline, .size = ButtonSize::Small, .onTap = onCorrect};
        const View remove = AppButton{
            .label = "Supprimer", .look = ButtonLook::DestructiveGhost, .size = ButtonSize::Small, .onTap = onDelete};
        // Only the author gets buttons; others read that the entry waits for that person.
        // "Corriger" appears only with a refusal, since there is nothing to correct in an entry
        // that merely waits.
        return Box{
            .padding = {0, gap12},
            .child = Column{
                .gap = gap4,
                .children = {
                    Row{.gap = gap8,
                        .across = Across::Baseline,
                        .children = {Expanded{Text{entry.label, {.weight = 500, .maxLines = 2}}}, state}},
                    Text{typed, small}, entry.refusal ? View{Text{*entry.refusal, refused}} : View{},
                    isOwn
                        ? Row{.gap = gap8, .along = Along::End, .children = {remove, entry.refusal ? correct : View{}}}
                        : waits}}};
    }
};

struct PendingEntriesSheet {
    class State;
};

class PendingEntriesSheet::State final : public ViewState<PendingEntriesSheet> {
    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const Entries entries = knownEntries(context);
        // Built each time but shown only when the user has pending entries of their own. Refused
        // entries don't count, because they need a correction first.
        const AppButton sendNow{
            .label = "Envoyer maintenant",
            .icon = "send",
            .isBusy = isSending_,
            .onTap = actionIf(!isSending_, [this] { start(send(sendPendingEntries(providers()))); })};
        return FormSheet{.title = "Entrées en attente",
                         .subtitle = "Saisies sans réseau. Le stock les comptera dès que Tolvi les aura reçues.",
                         .fields = {entries.empty() ? nothingLeft(theme) : list(theme, entries)},
                         .actions = countPending(ownEntries(context, entries)) > 0 ? std::vector{sendNow}
                                                                                   : std::vector<AppButton>{}};
    }

    static View nothingLeft(const Theme& theme) {
        return Box{.padding = {0, gap16},
                   .child = Text{"Tout est parti : rien n’attend sur cet appareil.",
                                 {.color = theme.mutedText, .align = TextAlign::Center}}};
    }

    View list(const Theme& theme, const Entries& entries) {
        std::vector<View> rows;
        for (const PendingStockEntry& entry : entries) {
            // A line goes before each row except the first, so none hangs below the last one.
            if (!rows.empty()) rows.push_back(Box{.height = 1, .fill = theme.hairline});
            // The handlers hold copies of the entry. The list may be replaced while a dialog is
            // open, and a reference into it would then point to nothing.
            const View row = PendingEntryRow{.entry = entry,
                                             .onCorrect = [this, entry] { start(correct(entry)); },
                                             .onDelete = [this, entry] { start(remove(entry)); }};
            // The local key identifies a row, so its state stays with the entry when others are
            // sent or removed.
            rows.push_back(keyed(entry.localKey, row));
        }
        return Column{.children = std::move(rows)};
    }

    // The flag is held for as long as the busy object lives, which is until the sending has ended
    // in whatever way. Meanwhile the button is busy and has no action.
    Task<void> send(Task<SentEntries> sending) {
        const auto busy = markMeanwhile(isSending_);
        co_await sendAndTell(context(), std::move(sending));
    }

    // The sheet has three outcomes: no value when it is dismissed, which changes nothing; null
    // when the entry is to be dropped; and otherwise the body to be sent. Null has to be tested
    // before the body is used.
    Task<void> correct(PendingStockEntry entry) {
        const auto body = co_await showAdaptiveSheet<Json>(context(), CorrectEntrySheet{entry});
        // No further question is asked here, since the button of the sheet already said
        // "Abandonner l’entrée".
        if (body && body->is_null()) co_return co_await giveUp(entry);
        if (body && isShown()) co_await send(correctPendingEntry(providers(), entry.localKey, *body));
    }

    Task<void> remove(PendingStockEntry entry) {
        const bool isSure = co_await showConfirmDialog(
            context(),
            {.title = "Supprimer cette entrée ?",
             .message = entry.attempt ? "La connexion a coupé pendant l’envoi : " + entry.label +
                                            " est peut-être déjà dans le stock. Vérifiez ses mouvements "
                                            "avant de la saisir à nouveau."
                                      : entry.label + " ne sera jamais envoyée. Il faudra la saisir à nouveau.",
             .confirmLabel = "Supprimer",
             .isDestructive = true});
        if (isSure) co_await giveUp(entry);
    }

    // The shared end of deleting and of abandoning a correction. A failure is told only while the
    // sheet is shown, and the entry then stays in the list.
    Task<void> giveUp(PendingStockEntry entry) {
        try {
            co_await removePendingEntry(providers(), entry.localKey);
        } catch (const std::exception&) {
            if (isShown()) showToast(context(), {.title = "L’entrée n’a pas pu être supprimée.", .isFailure = true});
        }
    }

    bool isSending_ = false;
};

// --- the banner

struct ShownBanner {
    Entries entries;
    class State;
};

class ShownBanner::State final : public ViewState<ShownBanner> {
    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        // The banner is shown for entries of colleagues too, but its numbers and its send button
        // concern the user's own as soon as there are any.
        const Entries own = ownEntries(context, view().entries);
        // What is not pending is refused: of 5 own entries with 3 pending, 2 are refused. One
        // refusal is enough to give the whole banner the colour of an error.
        const qint64 pending = countPending(own), refused = std::ssize(own) - pending;
        const QColor tone = refused > 0 ? theme.destructive : theme.accent;
        // Without own entries, all entries of the others are counted. That list is never empty
        // here, so 0 can only mean that all own entries are refused.
        const qint64 told = own.empty() ? std::ssize(view().entries) : pending;
        const QString first =
            told == 0 ? "Aucune entrée en attente d’envoi" : formatCountOf(told, "entrée") + " en attente d’envoi";
        // Ownership is tested first, because without own entries the refused count is 0 as well
        // and the text would promise a sending that waits for someone else.
        const QString second =
            own.empty() ? "Saisi par " + authorsOf(view().entries) + ", dont l’envoi attend la connexion ici."
            : refused == 0
                ? told == 1 ? "Elle partira seule au retour du réseau." : "Elles partiront seules au retour du réseau."
                : formatCountOf(refused, "refusée") + " par Tolvi : à corriger";
        const View texts = Column{
            .children = {
                Text{first, {.weight = 500, .maxLines = 2}},
                Text{second, {.size = theme.text.small, .color = refused ? tone : theme.mutedText, .maxLines = 2}}}};
        // The sheet is opened through a static function that needs only the context. It does not
        // rely on this state, which ends when the last entry is gone and the banner with it.
        const View see =
            AppButton{.label = "Voir", .look = ButtonLook::Ghost, .size = ButtonSize::Small, .onTap = [context] {
                          ::start(openEntries(context));
                      }};
        const View sendButton = AppButton{.label = "Envoyer",
                                          .look = ButtonLook::Outline,
                                          .size = ButtonSize::Small,
                                          .isBusy = isSending_,
                                          .onTap = actionIf(!isSending_, [this] { start(send()); })};
        return Box{.padding = {gap16, gap12},
                   .fill = faded(tone, 0.08),
                   .border = {faded(tone, 0.3)},
                   .radius = theme.cardRadius,
                   .child = Row{.gap = gap8,
                                .children = {Icon{"cloud-off", 18, tone}, Expanded{texts}, see,
                                             pending > 0 ? sendButton : View{}}}};
    }

    static Task<void> openEntries(Context from) {
        co_await showAdaptiveSheet<Nothing>(from, PendingEntriesSheet{}, {.dialogWidth = 480});
    }

    Task<void> send() {
        const auto busy = markMeanwhile(isSending_);
        co_await sendAndTell(context(), sendPendingEntries(providers()));
    }

    bool isSending_ = false;
};

}  // namespace

// With no entries there is no ShownBanner at all, so the code behind it can count on at least one.
View PendingEntriesBanner::build(Context& context) const {
    const Entries entries = knownEntries(context);
    return entries.empty() ? View{} : ShownBanner{entries};
}

// --- Sending by itself

class PendingEntriesSending::State final : public ViewState<PendingEntriesSending> {
    // Subscribes first and then runs two of the handlers by hand, because entries and a session
    // may already be there and would cause no change to listen to.
    void opened() override {
        entriesChange_ = providers().listen([this] { watchClock(); }, pendingEntriesProvider);
        userChange_ = providers().listen([this] { userChanged(); }, sessionProvider);
        connectionChange_ = providers().listen([this] { connectionChanged(); }, offlineStateProvider);
        // The connection is tied to windowWatch_, a member, so it ends with this state and the
        // lambda can't be called on a destroyed object.
        QObject::connect(qApp, &QGuiApplication::applicationStateChanged, &windowWatch_, [this](auto state) {
            if (state == Qt::ApplicationActive) send();
        });
        watchClock();
        userChanged();
    }
    // Stops the clock, whose action refers to this state.
    void closed() override { next_.stop(); }
    View build(Context&) override { return {}; }

    // Runs the clock only while something is pending. Refused entries don't keep it going, since
    // sending them again unchanged is no use.
    void watchClock() {
        const auto& entries = providers().read(pendingEntriesProvider);
        const bool isWaiting = entries.hasData() && countPending(*entries) > 0;
        if (!isWaiting) return next_.stop();
        // A running clock is left alone. Starting it anew at each change of the list would push
        // the next attempt back by another 60 seconds.
        if (!next_.isRunning()) next_ = every(60s, [this] { send(); });
    }
    void userChanged() {
        const auto& session = providers().read(sessionProvider).session;
        // Keeps the former user while storing the new one, with 0 for nobody. At the first call
        // the former user is 0, so opening the program without a session tells nothing.
        const auto last = std::exchange(user_, session ? session->utilisateur.id : 0);
        // Only a sign-out gets this message; a direct change from one user to another does not.
        // The id is passed on because the session no longer has it.
        if (last && !session) start(tellWhatStays(last));
        if (session) start(tellOfDamage());
        // Runs for every change of the session, so entries of someone who has just signed in don't
        // wait for the clock.
        send();
    }
    Task<void> tellWhatStays(qint64 user) {
        const int count = co_await countEntriesOf(providers(), user);
        if (count > 0)
            showToast(context(), {.title = formatCountOf(count, "entrée") + " de stock en attente d’envoi",
                                  .description = "L’envoi se fera quand vous vous reconnecterez sur cet ordinateur.",
                                  .time = 15s});
    }
    Task<void> tellOfDamage() {
        // The message appears only when the repair reports damage, and asks the user to compare
        // with the stock, as the unreadable entries can't be listed.
        if (co_await repairPendingEntries(providers()))
            showToast(context(), {.title = "Des entrées de stock en attente sont illisibles",
                                  .description = "Vérifiez dans « Stock » si vos dernières entrées y sont. Le fichier "
                                                 "abîmé est gardé sur cet ordinateur.",
                                  .isFailure = true,
                                  .time = 15s});
    }
    void connectionChanged() {
        const bool isOffline = providers().read(offlineStateProvider).isOffline;
        // Sends only when offline turns into online. The exchange stands on the left so that it
        // runs at each call; behind the && it would be skipped and the stored state would grow
        // stale.
        if (std::exchange(wasOffline_, isOffline) && !isOffline) send();
    }
    void send() { start(sendPending(), "Entrées en attente non envoyées : "); }
    // Whoever has typed an entry counts on it: a refusal is told wherever they are by now.
    Task<void> sendPending() {
        // Clock, window and connection can all ask at nearly the same time. The first sets the
        // flag and the others leave at once.
        if (std::exchange(isSending_, true)) co_return;
        // Made only after the test above, so that a call that left early can't clear the flag of
        // the one still sending. It also clears the flag when the sending throws, without which no
        // later attempt would start.
        const auto end = qScopeGuard([this] { isSending_ = false; });
        const SentEntries sent = co_await sendPendingEntries(providers());
        // Arrivals stay silent and only refusals are told, with a way to the page where they can
        // be corrected.
        if (sent.refused > 0)
            showToast(context(), {.title = formatCountOf(sent.refused, "entrée") + " de stock à corriger",
                                  .description = "Ouvrez « Stock » pour voir ce que Tolvi refuse.",
                                  .isFailure = true,
                                  .actionLabel = "Voir",
                                  .onAction = wayTo(providers(), "/stock"),
                                  .time = 15s});
    }

    qint64 user_ = 0;
    Subscription entriesChange_, userChange_, connectionChange_;
    QObject windowWatch_;
    Timer next_;
    bool wasOffline_ = false, isSending_ = false;
};
OpenedPart PendingEntriesSending::open() { return openState<PendingEntriesSending>(); }
