/*
 * Changes the user's secret code from either a full page or a dialog. Both states own a CodeChange
 * and hand it their rebuild, so the form, its checks and its errors are shared while layout and
 * exit are their own. A submit goes through the local checks, then to changeCode, and comes back
 * as true or false. Only true lets the caller show its toast and leave; after false the fields
 * stay with their messages.
 */
#include "app/account/change_code.h"

#include "app/account/entry_parts.h"
#include "app/account/services/secret_code.h"
#include "app/account/services/session_actions.h"
#include "app/core/destinations.h"
#include "app/frame/sign_out.h"
#include "app/kit/code_entry.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"

namespace {

// The three secret fields, and how they are sent.
class CodeChange {
public:
    // With mayKeepCode the new code may equal the current one; it is false by default.
    explicit CodeChange(std::function<void()> onChange, bool mayKeepCode = false)
        : mayKeepCode_{mayKeepCode}, form_{std::move(onChange)} {}

    bool isSaving() const { return form_.isSaving(); }
    const QString& error() const { return form_.error(); }

    // Finishing one field leads on to the next: current code, new code, confirmation. Finishing
    // the confirmation calls save, so the button needn't be pressed.
    std::vector<View> fields(const std::function<void()>& save) {
        const View current = SecretField{
            .codeLabel = "Code secret actuel", .control = current_, .takesFocus = true, .onFinished = [this] {
                askAnew(new_);
            }};
        return {current,
                codeField("Nouveau code (4 chiffres)", new_, "Évitez 0000, 1234 ou votre année de naissance.",
                          [this] { askAnew(confirmation_); }),
                codeField("Confirmez le code", confirmation_, {}, save)};
    }

    // Gives true once the new code is valid. Fields that were refused are selected, so that typing replaces them.
    Task<bool> save(Providers providers) {
        // The last digit, Enter and the button can all submit. A second submit during a save gives
        // false, which callers take as nothing to announce and no reason to leave.
        if (isSaving()) co_return false;
        // The texts are copied before the wait, and the lambda copies them again, so typing during
        // the save doesn't alter what is sent.
        const QString current = current_.text(), code = new_.text(), confirmation = confirmation_.text();
        const auto change = [=] { return changeCode(providers, current, code, confirmation); };
        // The local checks come first: when they refuse, nothing is sent.
        const bool isDone = isAccepted() && co_await form_.save(change);
        for (const FormText& code : {current_, new_, confirmation_})
            if (!code.error().isEmpty()) code.selectAll();
        co_return isDone;
    }

private:
    // Gives each field at most one message. A new code that breaks the rule gets only that
    // message: the comparisons with the current code and the confirmation wait until the rule is
    // met. With 4821 as the new code and 4812 as its confirmation, only the confirmation is
    // refused, provided that 4821 meets the rule.
    bool isAccepted() {
        const QString &current = current_.text(), &code = new_.text();
        const QString rule = codeRuleMessage(code);
        const bool isSame = !mayKeepCode_ && rule.isEmpty() && code == current,
                   differs = rule.isEmpty() && code != confirmation_.text();
        // The current code is only checked for being empty here. Whether it is the right one is
        // left to changeCode.
        return form_.accepts({{current_, current.isEmpty() ? "Saisissez votre code actuel." : ""},
                              {new_, isSame ? "Le nouveau code est identique à l’ancien." : rule},
                              {confirmation_, differs ? "Les deux codes ne sont pas identiques." : ""}});
    }

    static View codeField(const QString& label, const FormText& code, const QString& help,
                          std::function<void()> onCompleted) {
        return CodeEntry{.label = label,
                         .control = code,
                         .help = help,
                         .onCompleted = [onCompleted = std::move(onCompleted)](const QString&) { onCompleted(); }};
    }

    const bool mayKeepCode_;
    // Must stay above the fields: members are built in the order of declaration, and each field is
    // constructed with this form.
    FormState form_;
    const FormText current_{form_, "ancien_mot_de_passe"}, new_{form_, "mot_de_passe"},
        confirmation_{form_, "confirmation"};
};

}  // namespace

class ChangeCodeScreen::State final : public ViewState<ChangeCodeScreen> {
    Task<void> save() {
        // The page may have gone during the wait, so its context is used only while it is still
        // shown.
        if (!co_await change_.save(providers()) || !isShown()) co_return;
        showToast(context(), {"Code secret modifié.", "Vos autres appareils devront se reconnecter."});
        // Goes back when there is a page to go back to. Otherwise it opens the dashboard, but only
        // if this page is still in front, so that the user isn't pulled away from another one.
        if (canPop(context())) co_return popPage(context());
        if (isInFront(context())) navigateTo(providers(), dashboardPath);
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const auto& session = context.watch(sessionProvider).session;
        // Without a session this is false, and the page takes its ordinary form.
        const bool isGiven = session && session->utilisateur.motDePasseProvisoire;
        const auto submit = [this] { start(save()); };

        const InfoNote welcome{
            "Bienvenue dans l’équipe",
            "Le code que l’on vous a donné n’est que pour entrer. Choisissez un code secret à vous : "
            "personne d’autre ne doit pouvoir ouvrir le stock et les ventes à votre nom."};
        Column form{.gap = gap24, .children = change_.fields(submit)};
        form.children.push_back(Text{"Vos autres téléphones et ordinateurs seront déconnectés. Celui-ci reste ouvert.",
                                     {.size = theme.text.extraSmall, .color = theme.mutedText}});
        const View error = change_.error().isEmpty() ? View{} : DestructiveAlert{change_.error()};
        const BottomActionButton button{
            .label = "Enregistrer", .busyLabel = "Enregistrement…", .isBusy = change_.isSaving(), .onTap = submit};
        // With a provisional code there is no way back to offer, so the foot gets the sign-out
        // button as the other way out. The fields are locked during a save, while the error and
        // the button stay outside the lock.
        const CentredPage page{
            .title = isGiven ? "Choisir mon code secret" : "Changer mon code secret",
            .onBack = actionIf(!isGiven, [context] { popOrGoDashboard(context); }),
            .children = {isGiven ? View{welcome} : View{}, lockedWhile(change_.isSaving(), form)},
            .foot = Column{.gap = gap16, .children = {error, button, isGiven ? View{SignOutButton{}} : View{}}}};
        return SubmitOnEnter{submit, page};
    }

    CodeChange change_{[this] { rebuild(); }};
};
OpenedPart ChangeCodeScreen::open() { return openState<ChangeCodeScreen>(); }

class ChangeCodeSheet::State final : public ViewState<ChangeCodeSheet> {
    Task<void> save() {
        if (!co_await change_.save(providers()) || !isShown()) co_return;
        showToast(context(), {"Code secret modifié."});
        closeOverlay(context());
    }

    View build(Context&) override {
        const auto submit = [this] { start(save()); };
        const bool isSaving = change_.isSaving();
        return FormSheet{
            .title = "Changer le code secret",
            .subtitle = "Vos autres appareils seront déconnectés : c’est voulu, en cas de téléphone perdu.",
            .fields = change_.fields(submit),
            .error = change_.error(),
            .isSaving = isSaving,
            .onSave = submit,
            .actions = {{.label = "Modifier", .isBusy = isSaving, .onTap = submit}}};
    }

    // Setting the same code again is allowed, since it signs out a lost phone.
    CodeChange change_{[this] { rebuild(); }, true};
};
OpenedPart ChangeCodeSheet::open() { return openState<ChangeCodeSheet>(); }
