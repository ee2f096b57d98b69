/*
 * Lets the user tick phone contacts in a sheet, then puts them to use in forms. The sheet loads
 * the address book when it opens, filters it as the user types and keeps the ticks apart from the
 * filter, so a search never loses one. Closing by "Ajouter" hands the ticked contacts to
 * pickPhoneContacts(), which gives an empty list when the sheet is left. The caller then copies
 * one contact into its form with fillIn(), or passes several to recordContacts().
 */
#include "app/shop/parts/contacts_picker.h"

#include "app/core/platform_services.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"
#include "app/kit/search_field.h"
#include "engine/channels/channel_names.h"

namespace {

using Contacts = std::vector<PhoneContact>;

Task<void> openContactSettings() { co_await askPlatform(contactsChannel, "openSettings"); }

struct ContactPickerSheet {
    class State;
};

class ContactPickerSheet::State final : public ViewState<ContactPickerSheet> {
    void opened() override { start(load()); }

    // Runs on opening and again from "Réessayer". Both members are cleared and shown first, so
    // that list() goes back to the loading view during the wait. The outcome is gathered in locals
    // and moved into the members together, so no rebuild sees half of it.
    Task<void> load() {
        contacts_.reset();
        failure_ = {};
        rebuild();
        std::optional<Contacts> contacts;
        MessageState failure;
        try {
            contacts = co_await loadPhoneContactEntries();
        } catch (const ContactsRefused&) {
            // The leading :: takes the free start(), because this lambda captures no state. The
            // retry below does capture this, since it runs load() again.
            failure = {.message = "Autorisez l’accès aux contacts pour les voir ici.",
                       .actions = {button("Réglages", [] { ::start(openContactSettings()); })}};
        } catch (const std::exception& told) {
            failure = {.message = QString{"Contacts illisibles : "} + told.what(),
                       .actions = {button("Réessayer", [this] { start(load()); })}};
        }
        // After a failure this stays empty, just as during loading. Only the message in failure_
        // tells the two apart.
        contacts_ = std::move(contacts);
        failure_ = std::move(failure);
        rebuild();
    }
    static View button(const QString& label, std::function<void()> onTap) {
        return AppButton{.label = label, .look = ButtonLook::Outline, .onTap = std::move(onTap)};
    }

    // The phone number identifies a contact. Two entries with the same number under different
    // names therefore show as ticked together, and a tap on either one unticks both. The iterator
    // is good only until chosen_ next changes.
    auto chosen(const PhoneContact& contact) { return std::ranges::find(chosen_, contact.phone, &PhoneContact::phone); }
    // Ticking again puts a contact at the end: A, B, A off, A on gives B, A.
    void toggle(const PhoneContact& contact) {
        if (const auto known = chosen(contact); known != chosen_.end())
            chosen_.erase(known);
        else
            chosen_.push_back(contact);
        rebuild();
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        // 400 is the list's height without touch. On touch the box asks for 1e9, more than a
        // screen has, so Shrinking decides the height.
        constexpr double side = 20, listHeight = 400;
        const View search = SearchField{.hint = "Nom ou numéro",
                                        .takesFocus = true,
                                        .onChanged = [this](const QString& text) { search_ = text, rebuild(); }};
        const QString count = chosen_.empty() ? QString{} : QString{" (%1)"}.arg(chosen_.size());
        // The action of "Ajouter" exists only while something is ticked, so this button can't
        // return an empty list. "Annuler" closes without a result.
        const std::vector<AppButton> buttons{
            {.label = "Annuler", .look = ButtonLook::Outline, .onTap = [context] { leaveSheet(context); }},
            {.label = "Ajouter" + count,
             .onTap = actionIf(!chosen_.empty(), [this, context] { closeOverlay(context, Contacts{chosen_}); })}};
        return Column{.children = {SheetHeader{"Mes contacts", "Touchez les contacts à ajouter."},
                                   Box{.padding = {side, gap4, side, gap12}, .child = search},
                                   Shrinking{Box{.height = theme.isTouch ? 1e9 : listHeight, .child = list()}},
                                   SheetFoot{{buttonRow(buttons)}}}};
    }

    // The order of the tests matters: a failure also leaves contacts_ empty and would look like
    // endless loading if it were tested second. matching() reads contacts_ unchecked, so it must
    // come after both.
    View list() {
        if (!failure_.message.isEmpty()) return Aligned{.child = failure_};
        if (!contacts_) return LoadingView{};
        const Contacts found = matching();
        if (found.empty())
            return Aligned{.child = MessageState{.message = search_.isEmpty() ? "Aucun contact avec un numéro."
                                                                              : "Aucun contact ne correspond."}};
        // The column calls this after list() has returned, so the filtered contacts are captured
        // by value. The tap handler copies its contact for the same reason.
        const auto row = [this, found](int index) -> View {
            const PhoneContact& contact = found[index];
            return ActionTile{.title = contact.title(),
                              .subtitle = contact.phone,
                              .isChecked = chosen(contact) != chosen_.end(),
                              .onTap = [this, contact] { toggle(contact); }};
        };
        return Scroll{.child = Box{.padding = {gap8, 0}, .child = LazyColumn{.count = int(found.size()), .row = row}}};
    }

    // Keeps a contact when its name contains the text or its number contains the typed digits. An
    // empty search keeps all of them, since every string contains the empty one. For that same
    // reason the digits are tested only when there are some: otherwise a search by letters alone
    // would match every number.
    Contacts matching() const {
        const QString text = searchForm(search_), digits = toLocalPhoneDigits(search_);
        Contacts found;
        for (const PhoneContact& contact : *contacts_)
            if (searchForm(contact.name).contains(text) || (!digits.isEmpty() && contact.phone.contains(digits)))
                found.push_back(contact);
        return found;
    }

    std::optional<Contacts> contacts_;
    MessageState failure_;
    QString search_;
    // In the order of ticking. Contacts that the search hides stay in it and count in the button's
    // label.
    Contacts chosen_;
};

}  // namespace

Task<Contacts> pickPhoneContacts(Context from) {
    const auto chosen =
        co_await showAdaptiveSheet<Contacts>(std::move(from), ContactPickerSheet{}, {.guardsInput = false});
    co_return chosen.value_or(Contacts{});
}

// Gives an empty view where contacts aren't offered, so a form can place it without a test of its
// own.
View contactsButton(const Context& form, std::function<void()> onTap) {
    if (!isOffered(form, contactsChannel)) return {};
    return AppButton{.label = "Depuis mes contacts",
                     .look = ButtonLook::Outline,
                     .icon = "book-user",
                     .isWide = true,
                     .onTap = std::move(onTap)};
}

// A contact without a name leaves what was typed as the name. The number is always replaced.
void fillIn(const Context& form, const PhoneContact& contact, const FormText& name, const FormText& phone) {
    if (!contact.name.isEmpty()) name.setText(contact.name);
    phone.setText(contact.phone);
    noteEntry(form);
}

// The contacts come by value because the coroutine goes on after its caller's statement has ended.
// Each one is recorded before the next begins. Only an ApiException is collected: anything else
// ends the loop at once, and the remaining contacts aren't tried.
Task<void> recordContacts(Contacts contacts, std::function<Task<void>(PhoneContact)> record) {
    QStringList refusals;
    for (const PhoneContact& contact : contacts) {
        try {
            co_await record(contact);
        } catch (const ApiException& refusal) {
            refusals += contact.title() + " : " + refusal.message;
        }
    }
    // With 5 contacts and 2 refusals the message begins "3 ajouté(s)" and then gives one line per
    // refused contact.
    if (!refusals.isEmpty())
        throw ApiException{QString{"%1 ajouté(s). Pas ajouté(s) :\n"}.arg(contacts.size() - refusals.size()) +
                           refusals.join('\n')};
}
