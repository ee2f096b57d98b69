#include "app/account/pages.h"
#include "app/core/destinations.h"
#include "app/core/write_once.h"
#include "app/kit/avatars.h"
#include "app/kit/field_pair.h"
#include "app/kit/form_sheet.h"
#include "app/kit/photo_picker.h"
#include "app/kit/screen.h"

namespace {

constexpr int greatestPhotoWidth = 900;

std::vector<std::pair<QString, QString>> textsOf(const UtilisateurModel& user) {
    const auto text = [](const std::optional<QString>& known) { return known.value_or(QString{}); };
    return {{"nom", user.nom},           {"telephone", user.telephone},     {"email", text(user.email)},
            {"ville", text(user.ville)}, {"quartier", text(user.quartier)}, {"description", text(user.description)}};
}

Json factsOf(const UtilisateurModel& user) {
    Json facts = {{"photo", user.photo.value_or(QString{})}, {"afficher_vues", user.afficherVues}};
    for (const auto& [key, text] : textsOf(user)) facts[key.toStdString()] = text;
    return facts;
}

Task<Json> factsNow(Providers providers, UtilisateurModel known) {
    const auto session = co_await reloadSession(providers);
    co_return factsOf(session ? session->utilisateur : known);
}

Task<void> postCard(Providers providers, Json facts, std::optional<FormPart> photo) {
    facts.erase("photo");
    std::vector<FormPart> form{{"_method", "PUT"}};
    for (const auto& [key, fact] : facts.items())
        form.push_back({QString::fromStdString(key), fact == true ? "1" : fact == false ? "0" : jsonText(fact)});
    if (photo) form.push_back(*photo);
    co_await ApiClient{providers}.postMultipart("/profil", std::move(form));
}

// Another device may have changed the card since the program started. Only the user's own card changes in the session,
// so that no page opens anew.
Task<void> saveProfile(Providers providers, UtilisateurModel shown, Json typed, std::optional<FormPart> photo) {
    const Json facts = co_await editOnce(
        providers, {.write = {"PUT", "/profil"},
                    .typed = typed,
                    .shown = factsOf(shown),
                    .now = [=] { return factsNow(providers, shown); },
                    .send = [=](Json facts, const Json&) { return postCard(providers, facts, photo); }});
    auto session = co_await loadStoredSession(providers);
    if (!session || session->utilisateur.id != shown.id) co_return;
    Json card = writeRecord(session->utilisateur);
    for (const auto& [key, fact] : facts.items())
        if (fact != newImage) card[key] = fact;
    session->utilisateur = readRecord<UtilisateurModel>(card);
    storeSession(providers, *session);
    if (photo) co_await refreshSession(providers);  // it tells where the new one is
}

// The fields of the card, and how they are saved.
class ProfileForm {
public:
    explicit ProfileForm(std::function<void()> onChange) : onChange_{onChange}, form_{std::move(onChange)} {}
    // Another device may have changed the card since the program started.
    Task<void> beginFromNewest(Context page) {
        if (const auto& session = page.read(sessionProvider).session) fill(session->utilisateur);
        do {  // after a save, an answer that was asked for earlier is out of date
            isSavedSince_ = false;
            co_await refreshSession(page);
        } while (isSavedSince_);
        const auto& session = page.read(sessionProvider).session;
        if (page.isShown() && session && !hasChanges()) fill(session->utilisateur);
    }

    // What was typed back may differ from what an earlier save has made of it.
    bool hasChanges() const {
        return form_.isInDoubt() || *photo_ ||
               std::ranges::any_of(texts(), [](const auto& each) { return each.text.text() != each.known; });
    }
    const FormState& state() const { return form_; }

    Task<bool> save(Context page) {
        Json typed = factsOf(user_);
        for (const auto& [key, text, known] : texts())
            if (text.text() != known) typed[key.toStdString()] = text.trimmed();
        if (*photo_) typed["photo"] = newImage;
        const Providers providers = page;
        if (!co_await form_.save(
                [=, user = user_, photo = *photo_] { return saveProfile(providers, user, typed, photo); }))
            co_return false;
        isSavedSince_ = true;
        photo_.set({});
        if (const auto& session = providers.read(sessionProvider).session) fill(session->utilisateur);
        showToast(page, {"Profil mis à jour."});
        co_return true;
    }

    Task<void> choosePicture(Context page) {
        const auto photo = co_await choosePhoto(page, greatestPhotoWidth);
        if (photo) photo_.choose(photo);
    }

    View picture(double size, const Corners& radius) const {
        if (*photo_) return PickedPhoto{photo_->bytes, size, size, radius};
        return InitialsAvatar{
            .name = user_.nom, .photo = user_.photo.value_or(QString{}), .size = size, .radius = radius.topLeft};
    }

    View alert() const { return form_.error().isEmpty() ? View{} : DestructiveAlert{form_.error()}; }
    View withRefusal(View picture) const { return FieldWithError{.field = std::move(picture), .entry = photo_}; }

    View name() { return field("Nom", name_); }
    View phone(const QString& help = {}) { return field("Téléphone", phone_, help); }
    View email(const QString& label) { return field(label, email_); }
    View town() { return field("Ville", town_); }
    View district() { return field("Quartier", district_); }
    View about(const QString& hint, const QString& help = {}) {
        LabelledTextField about = field("Présentation", about_, help);
        about.hint = hint;
        about.lines = 4;
        return about;
    }

private:
    struct KnownText {
        QString key;
        FormText text;
        QString known;
    };
    std::vector<KnownText> texts() const {
        const FormText fields[] = {name_, phone_, email_, town_, district_, about_};  // in the order of textsOf
        std::vector<KnownText> all;
        for (const auto& [key, known] : textsOf(user_)) all.push_back({key, fields[all.size()], known});
        return all;
    }

    void fill(const UtilisateurModel& user) {
        user_ = user;
        for (const auto& [key, text, known] : texts()) text.setText(known);
        onChange_();
    }

    LabelledTextField field(const QString& label, const FormText& text, const QString& help = {}) {
        return {.label = label, .control = text, .help = help, .onChanged = [this](const QString&) { onChange_(); }};
    }

    const std::function<void()> onChange_;
    UtilisateurModel user_;  // the card as the service knows it
    bool isSavedSince_ = false;
    FormState form_;
    const FormText name_{form_, "nom"}, phone_{form_, "telephone"}, email_{form_, "email"}, town_{form_, "ville"},
        district_{form_, "quartier"}, about_{form_, "description"};
    const FormChoice<std::optional<FormPart>> photo_{form_, "photo"};
};

}  // namespace

class ProfileEditScreen::State final : public ViewState<ProfileEditScreen> {
    void opened() override { start(form_.beginFromNewest(context())); }

    Task<void> save() {
        if (!co_await form_.save(context()) || !isShown()) co_return;
        if (canPop(context())) co_return popPage(context());
        if (isInFront(context())) navigateTo(providers(), dashboardPath);
    }

    View picture() {
        const View change = IconOnlyButton{.icon = "camera",
                                           .label = "Changer la photo",
                                           .look = ButtonLook::Primary,
                                           .size = ButtonSize::Small,
                                           .isRound = true,
                                           .onTap = [this] { start(form_.choosePicture(context())); }};
        const View photo = Stack{{form_.picture(92, 46), Pinned{.right = -gap8, .bottom = -gap8, .child = change}}};
        return form_.withRefusal(Column{.across = Across::Center, .children = {photo}});
    }

    View build(Context&) override {
        return FormPage{
            .title = "Modifier mon profil",
            .fields = {picture(), form_.name(), form_.phone(), form_.email("Email"), form_.town(), form_.district(),
                       form_.about({}, "Ce que vous vendez, vos horaires, où vous trouver.")},
            .form = form_.state(),
            .onSave = [this] { start(save()); },
            .holdsEntry = form_.hasChanges()};
    }

    ProfileForm form_{[this] { rebuild(); }};
};
OpenedPart ProfileEditScreen::open() { return openState<ProfileEditScreen>(); }

class ProfileCard::State final : public ViewState<ProfileCard> {
    void opened() override {
        if (!isNarrow()) start(form_.beginFromNewest(context()));
    }
    void updated(const ProfileCard& previous) override {
        if (isNarrow() == bool(previous.insteadWhenNarrow)) return;
        isBegun_ = form_.hasChanges();
        if (!isNarrow() && !isBegun_) start(form_.beginFromNewest(context()));
    }
    bool isNarrow() const { return bool(view().insteadWhenNarrow); }

    Task<void> save() {
        if (co_await form_.save(context())) isBegun_ = false;
        rebuild();
    }

    View picture(const Theme& theme) {
        const View change = AppButton{.label = "Changer la photo",
                                      .look = ButtonLook::Outline,
                                      .size = ButtonSize::Small,
                                      .icon = "camera",
                                      .onTap = [this] { start(form_.choosePicture(context())); }};
        const View note = Text{"JPG ou PNG, 8 Mo maximum.", {.size = theme.text.extraSmall, .color = theme.mutedText}};
        return form_.withRefusal(
            Row{.gap = gap16,
                .children = {form_.picture(72, theme.cardRadius),
                             Column{.gap = gap8, .across = Across::Start, .children = {change, note}}}});
    }

    View build(Context& context) override {
        if (isNarrow() && !isBegun_) return view().insteadWhenNarrow;
        const std::function<void()> submit =
            actionIf(form_.hasChanges() && !form_.state().isSaving(), [this] { start(save()); });
        const View button = AppButton{.label = form_.state().isSaving() ? "Enregistrement…" : "Enregistrer",
                                      .isBusy = form_.state().isSaving(),
                                      .onTap = submit};
        const View fields = Column{
            .gap = gap24,
            .children = {
                picture(themeOf(context)),
                FieldPair{form_.name(), form_.phone("Identifiant de connexion et numéro visible par vos confrères.")},
                FieldPair{form_.email("Email (facultatif)"), FieldPair{form_.town(), form_.district()}},
                form_.about("Ce que vous vendez, depuis quand, où vous recevez vos confrères…"),
                Row{.along = Along::End, .children = {button}}, form_.alert()}};
        return UnsavedInputGuard{
            .child = BorderedCard{.title = "Mon profil",
                                  .subtitle = "Votre nom et vos coordonnées sur Tolvi.",
                                  .child = SubmitOnEnter{submit, lockedWhile(form_.state().isSaving(), fields)}},
            .holds = form_.hasChanges()};
    }

    bool isBegun_ = false;  // as the window became narrow
    ProfileForm form_{[this] { rebuild(); }};
};
OpenedPart ProfileCard::open() { return openState<ProfileCard>(); }
