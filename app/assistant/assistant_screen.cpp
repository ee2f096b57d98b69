/*
 * Runs a spoken talk: recorded samples go to the service, and the reply joins the list of
 * exchanges and is played or announced. A reply that names a sale or an arrival of stock begins an
 * entry, which is filled in step by step and ends in a prefilled form. One phase (resting,
 * recording or sending) decides what the buttons do, and questions and fields pass through
 * answerTo, which numbers them so that a late answer is dropped. The step of the entry decides
 * whether speech is taken as a free question or as the field asked for. Code that goes on after a
 * wait checks first that the page is still shown.
 */
#include "app/assistant/assistant_screen.h"

#include "app/assistant/assistant_talk.h"
#include "app/assistant/services/assistant.h"
#include "app/core/destinations.h"
#include "app/core/openers.h"
#include "app/core/platform_services.h"
#include "app/core/sound.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/chips.h"
#include "app/kit/code_scan.h"
#include "app/kit/screen.h"
#include "app/kit/voice_visuals.h"
#include "app/shop/parts/contacts_picker.h"
#include "engine/channels/channel_names.h"
#include "engine/views/spoken.h"

namespace {

// At this length followClock sends the recording by itself; nothing that was said is thrown away.
constexpr Millis longestSpeech = 15s;
constexpr auto refusedMicrophone = "Micro refusé. Autorisez le micro pour Tolvi dans les réglages de l’ordinateur.";

// An intent goes to the service as text, so a tapped suggestion needs no recording.
struct Suggestion {
    const char *intent, *label;
    const char* page;  // tells the same: who may not open it isn't told here, either
};
constexpr Suggestion suggestions[]{{"ventes", "Ventes du jour", "/ventes"},
                                   {"benefice", "Bénéfice du mois", "/statistiques"},
                                   {"stock", "Mon stock", "/stock"},
                                   {"dettes", "Qui me doit", "/dettes"},
                                   {"presque_epuise", "Presque fini", "/stock"},
                                   {"meilleures_ventes", "Ce qui marche", "/ventes"},
                                   {"commandes", "Commandes en attente", "/commandes"},
                                   {"fonctionnement", "Comment ça marche", dashboardPath}};

// The sale or the arrival of one device, which the user tells step by step.
struct ToldEntry {
    // The steps are passed in this order. A price or a name that wasn't understood leaves the step
    // as it is, so the same question can be answered again.
    enum Step { Number, Amount, Party, Form } step = Number;
    bool isSale = false;
    QString number = {};
    qint64 amount = 0;
    QString supplier = {};
    // Filled only when the service gives an id with the name; otherwise the sale form opens
    // without a client.
    std::optional<ClientModel> client = {};

    const char* either(const char* sale, const char* arrival) const { return isSale ? sale : arrival; }
    // Only the price and the party are taken by voice. The number comes from the scanner, and
    // speech during Number or Form counts as an ordinary question.
    bool isHeard() const { return step == Amount || step == Party; }
};

// Brings both forms down to one answer, true when something was recorded; for a sale that means
// the form gave a value. The entry is a copy, so it lasts even if the page drops its own
// meanwhile.
Task<bool> openForm(Context from, ToldEntry entry) {
    if (entry.isSale) {
        const SaleFormStart start{.client = entry.client, .number = entry.number, .unitPrice = entry.amount};
        co_return (co_await openSaleForm(from, start)).has_value();
    }
    co_return co_await openDeviceEntry(from, {entry.number, entry.amount, entry.supplier});
}

// The button that starts and ends listening. Its colour tells what the assistant is doing.
struct Microphone {
    PhaseAssistant phase;
    std::function<void()> onTap;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const bool isListening = phase == PhaseAssistant::enregistrement;
        const QColor fill = isListening ? theme.destructive : onTap ? theme.accent : faded(theme.accent, 0.5);
        const QColor ink = isListening ? theme.onDestructive : theme.onAccent;
        const View tap = Tap{.onTap = onTap,
                             .spokenLabel = isListening ? "Envoyer la question" : "Parler à l’assistant",
                             .tints = strongTints(ink),
                             .radius = 32,
                             .child = Aligned{.child = Icon{isListening ? "square" : "mic", 26, ink}}};
        // Only the fill is eased. The icon and its ink change at once, since tap is built
        // beforehand and captured.
        return Eased<QColor>{fill, [tap](const QColor& now) -> View {
                                 return Box{.width = 64, .height = 64, .fill = now, .radius = 32, .child = tap};
                             }};
    }
};

}  // namespace

class AssistantScreen::State final : public ViewState<AssistantScreen> {
    using Phase = PhaseAssistant;

    // Follows which pages are open. Back on top, a talk that waits in isSeen goes on; covered, the
    // page stops listening, and stops speaking too unless its own filled-in form is what covers
    // it.
    void opened() override {
        pages_ = providers().listen(
            [this] {
                if (isUppermost(context()))
                    seen_.resolve({});
                else
                    fallSilent();
            },
            openPagesProvider);
    }
    void closed() override {
        recorder_.reset();
        clock_.stop();
        silenceSounds(providers());
        // Lets go of a coroutine that still waits in isSeen, which would otherwise stay suspended;
        // it then finds that the page is gone.
        seen_.resolve({});
    }

    // A page that can't be seen must not listen, nor speak.
    void fallSilent() {
        stopListening();
        if (!mayBeHeard()) silenceSounds(providers());
    }

    // Waits until the user looks at this page, and gives false when it was closed. A user who has gone to another page
    // isn't interrupted, but finds what comes next on the way back.
    Task<bool> isSeen() {
        if (!isUppermost(context())) {
            // A new promise is needed here: the earlier one may have been resolved already and
            // would end the wait at once.
            const Promise<Nothing> seen = seen_ = {};
            co_await seen;
        }
        co_return isShown();
    }

    // --- she listens

    Task<void> listen() {
        // While the microphone is starting, the phase is still at rest but the recorder exists, so
        // both are checked; otherwise a second tap would make a second recorder.
        if (phase_ != Phase::repos || recorder_) co_return;
        // Otherwise the assistant's voice would play on into the recording.
        silenceSounds(providers());
        recorder_ = std::make_shared<Recorder>(SoundKind::Samples, [this] { heard(); });
        const std::weak_ptr<Recorder> own = recorder_;  // gone when the user gives it up before it has started
        std::optional<MicrophoneFailure> failure;
        try {
            co_await recorder_->start();
        } catch (const MicrophoneFailure& told) {
            failure = told;
        }
        // An expired pointer means that the recorder was dropped during the start, for example by
        // fallSilent. Then not even a failure is told.
        if (!isShown() || own.expired()) co_return;
        if (failure) {
            // A recorder left behind would make the next tap return at the first check of
            // listen().
            recorder_.reset();
            const bool isRefused = failure->reason == MicrophoneFailure::Refused;
            co_return showProblem(isRefused ? refusedMicrophone : failure->message);
        }
        // Taken after the start, so the time that the microphone needs to get ready doesn't count
        // as speech.
        began_ = uptime();
        clock_ = every(250ms, [this] { followClock(); });
        setPhase(Phase::enregistrement);
        announce(context(), "Parlez, elle vous écoute.");
    }

    // Also while the microphone gives nothing.
    Millis listened() const { return std::min(Millis{qint64(uptime() - began_)}, longestSpeech); }
    void followClock() {
        // listened() is capped, so the comparison is met for certain: a tick at 15 250 ms gives
        // exactly 15 000. Should a later tick start submit again, its phase check ends it.
        if (listened() == longestSpeech) start(submit());
        rebuild();
    }

    // An interrupted recording is sent with what it holds so far. The isRunning check keeps
    // further calls from putting off the same submit again and again.
    void heard() {
        // The platform is still in the middle of its call.
        if (recorder_ && recorder_->isInterrupted() && !end_.isRunning())
            end_ = after(0ms, [this] { start(submit()); });
        rebuild();
    }

    // Gives the recording up without sending it. The phase goes back to rest only from recording;
    // while a request is under way it has to stay, or the buttons would work again too early.
    void stopListening() {
        recorder_.reset();
        if (phase_ == Phase::enregistrement) setPhase(Phase::repos);
    }

    Task<void> submit() {
        // The button, the clock and an interruption can all lead here. The first one leaves the
        // recording phase, and the others end on this line.
        if (phase_ != Phase::enregistrement || !recorder_) co_return;
        // Measured before the wait for finish(), which would count as speech otherwise. It tells a
        // silent microphone from a tap that came too soon.
        const bool isLong = listened() > 2s;
        setPhase(Phase::envoi);
        // Taken out of the state, so that stopListening or closed can't drop it while finish()
        // still gathers the samples.
        const std::shared_ptr<Recorder> recorder = std::exchange(recorder_, nullptr);
        QByteArray samples;
        try {
            samples = co_await recorder->finish();
        } catch (const ChannelFailure&) {  // the samples stay empty, which is told below
        }
        if (!isShown()) co_return;
        if (!isSpeech(samples))
            co_return showProblem(isLong ? "Le micro n’a rien transmis. Vérifiez qu’il est branché, puis réessayez."
                                         : "Trop court. Parlez, puis touchez le carré pour envoyer.");
        announce(context(), "Un instant…");
        co_await (entry_ && entry_->isHeard() ? answer(samples) : question(samples));
    }

    // --- she is asked

    void setPhase(Phase phase) {
        if (phase != Phase::enregistrement) clock_.stop();
        phase_ = phase;
        problem_.clear();
        rebuild();
    }

    // Shows a problem without a button that tries again, since the user has to speak once more.
    void showProblem(const QString& problem) {
        setPhase(Phase::repos);
        problem_ = problem;
        again_ = nullptr;
    }

    // Gives the assistant's answer. When there is none, the page says why and offers to ask again. An answer to what
    // has ended meanwhile isn't waited for.
    template <class T>
    Task<std::optional<T>> answerTo(Task<T> request) {
        setPhase(Phase::envoi);
        // Whatever raises the count during the wait, a newer request or endEntry, makes this
        // answer stale. If request 4 waits while request 5 starts, 4 finds 5 below and leaves
        // without touching the phase or the problem.
        const int own = ++lastRequest_;
        std::optional<T> answer;
        QString problem;
        try {
            answer = co_await std::move(request);
        } catch (...) {
            problem = failureMessage(std::current_exception(), "Une erreur est survenue.");
        }
        if (!isShown() || own != lastRequest_) co_return std::nullopt;
        setPhase(Phase::repos);
        problem_ = problem;
        co_return answer;
    }

    Task<void> question(QByteArray samples) {
        // Set before the request, because a failure shows the button that calls it. The samples
        // are captured, so trying again sends the same speech.
        again_ = [this, samples] { start(question(samples)); };
        const auto said = co_await answerTo(askAloud(providers(), samples));
        if (said) co_await handleReply(*said, true);
    }

    Task<void> askAssistant(QString intent, QString label, bool isAloud) {
        again_ = [=, this] { start(askAssistant(intent, label, isAloud)); };
        std::optional<ReponseAssistant> said = co_await answerTo(askFor(providers(), intent));
        if (!said) co_return;
        // The service may name no question for an intent; then the label stands as the user's
        // words. A question that it does name is kept.
        if (!said->question && !label.isEmpty()) said->question = label;
        co_await handleReply(*said, isAloud);
    }

    // The answer may be that she wants to be told about a sale or an arrival.
    Task<void> handleReply(ReponseAssistant said, bool isAloud) {
        const bool isSale = said.action == u"vente", isEntry = isSale || said.action == u"entree_stock";
        // The same canAccess test as for the suggestions. A refused user sees the refusal in place
        // of the reply, and no entry begins.
        if (isEntry && !mayOpen(isSale ? "/ventes" : "/stock"))
            co_return add(said.question.value_or(QString{}),
                          isSale ? "Les ventes ne te sont pas ouvertes ici. Vois avec ton patron."
                                 : "Le stock ne t’est pas ouvert ici. Vois avec ton patron.");
        add(said, isAloud);
        // While one entry is running, a reply that asks for another is only shown, so what was
        // told so far isn't overwritten.
        if (!entry_ && isEntry) co_await beginEntry(isSale);
    }
    bool mayOpen(const char* page) { return canAccess(page, context().read(sessionProvider).session); }

    // The assistant only speaks while the user looks at this page, or at the form that it has filled in.
    bool mayBeHeard() { return isUppermost(context()) || (entry_ && entry_->step == ToldEntry::Form); }

    // Without a voice the screen reader says the answer.
    Task<void> speak(ReponseAssistant said, SoundSource fetch) {
        silenceSounds(providers());
        moveSound(providers(), said.voix, 0ms);  // the user may have paused the same words earlier
        co_await playSound(providers(), said.voix, std::move(fetch));
        if (isShown() && soundCalled(context(), said.voix).failure != SoundFailure::None)
            announce(context(), said.reponse);
    }

    // Adds the exchange and tells it in one way only: played when that was asked for, a voice
    // exists and the page may be heard, announced in every other case.
    void add(const ReponseAssistant& said, bool isAloud) {
        exchanges_.push_back({said});
        if (isAloud && !said.voix.isEmpty() && mayBeHeard()) {
            // Captures copies and not this, so fetching the voice doesn't depend on the page still
            // being there.
            const SoundSource fetch = [providers = providers(), voice = said.voix] {
                return fetchVoice(providers, voice);
            };
            start(speak(said, fetch));
        } else {
            announce(context(), said.reponse);
        }
        rebuild();
    }
    // For words made up on this page. They have no voice, so they are announced.
    void add(const QString& question, const QString& reply) { add({.question = question, .reponse = reply}, false); }

    // --- a sale or an arrival is told

    Task<void> beginEntry(bool isSale) {
        entry_ = {.isSale = isSale};
        // From here the entry's own buttons take the place of the suggestions.
        rebuild();
        if (!co_await isSeen()) co_return;
        const std::optional<QString> number = co_await openCodeScanDialog(context());
        if (!isShown()) co_return;
        silenceSounds(providers());
        // Without a number the whole entry ends, since it is the first thing that both forms are
        // given.
        if (!number)
            co_return endEntry("Photo fermée",
                               entry_->either("Vente arrêtée. Redites « dama bëgg jaay » pour recommencer.",
                                              "Entrée arrêtée. Redites « entrée de stock » pour recommencer."));
        entry_->number = *number;
        entry_->step = ToldEntry::Amount;
        // isValidImei only picks the label; any other text goes on as a serial number.
        co_await askAssistant(entry_->either("demande_montant_vente", "demande_prix_achat"),
                              (isValidImei(*number) ? "IMEI : " : "N° de série : ") + *number, true);
    }

    Task<void> answer(QByteArray samples) {
        again_ = [this, samples] { start(answer(samples)); };
        const bool isAmount = entry_->step == ToldEntry::Amount;
        const QString expected = isAmount ? "montant" : entry_->either("client", "fournisseur");
        const auto heard = co_await answerTo(askForField(providers(), samples, expected));
        // An entry that was ended during the wait has raised lastRequest_, so nothing was heard
        // here and entry_ isn't touched below.
        if (!heard) co_return;
        if (isAmount)
            co_await takeAmount(*heard);
        else if (entry_->isSale)
            co_await takeClient(*heard);
        else
            co_await takeSupplier(*heard);
    }

    Task<void> takeAmount(ChampEntendu heard) {
        // A missing price becomes 0 and is turned away below with everything under 1. The step
        // stays at Amount, so the user only has to speak again.
        entry_->amount = heard.montant.value_or(0);
        if (entry_->amount < 1) co_return showProblem("Je n’ai pas entendu de prix. Redites le montant.");
        entry_->step = ToldEntry::Party;
        add(heard.texte, entry_->either("Payé : ", "Prix d’achat : ") + formatMoney(entry_->amount));
        co_await askAssistant(entry_->either("demande_client", "demande_fournisseur"), {}, true);
    }

    Task<void> takeClient(ChampEntendu heard) {
        const auto& [id, name, phone] = heard.client;
        if (!name) co_return showProblem("Je n’ai pas entendu de nom. Redites-le ou touchez « Sans client ».");
        // A name without an id is nobody the shop knows: the entry keeps no client, and the user
        // chooses one on the form.
        if (id) entry_->client = ClientModel{.id = *id, .nom = *name, .telephone = phone};
        add(heard.texte,
            id ? "Client : " + *name : *name + " n’est pas encore dans tes clients : choisis-le sur la vente.");
        co_await openFilledForm();
    }

    Task<void> takeSupplier(ChampEntendu heard) {
        const auto& [name, isKnown] = heard.fournisseur;
        // Names a button that is really there, by the same test as in choices().
        const QString otherWay = isOffered(context(), contactsChannel) ? "Mes contacts" : "Sans fournisseur";
        if (!name) co_return showProblem("Je n’ai pas entendu de nom. Redites-le ou touchez « " + otherWay + " ».");
        // A supplier goes to the form by name alone, so an unknown one is accepted and merely
        // marked as new.
        entry_->supplier = *name;
        add(heard.texte, "Fournisseur : " + *name + (isKnown ? "" : " (nouveau)"));
        co_await openFilledForm();
    }

    void continueWithoutName() {
        add(entry_->either("Sans client", "Sans fournisseur"), entry_->either("Pas de client.", "Pas de fournisseur."));
        start(openFilledForm());
    }

    Task<void> takeContact() {
        const auto contacts = co_await pickPhoneContacts(context());
        // Picking nobody leaves the entry at the same step. Of several contacts only the first is
        // used, as an entry holds one supplier.
        if (contacts.empty() || !isShown()) co_return;
        entry_->supplier = contacts.front().title();
        add(entry_->supplier, "Fournisseur : " + entry_->supplier);
        co_await openFilledForm();
    }

    // Opens the form with all that was told. The user checks it and decides whether to record it.
    Task<void> openFilledForm() {
        if (!co_await isSeen()) co_return;
        // Set before the form covers the page: mayBeHeard lets the voice go on under a form only
        // in this step, and fallSilent would cut it off otherwise.
        entry_->step = ToldEntry::Form;
        // Started and not awaited, so the form opens while the words are still being fetched or
        // spoken.
        start(askAssistant(entry_->either("vente_prete", "entree_prete"), {}, true));
        const bool isRecorded = co_await openForm(context(), *entry_);
        if (!isShown()) co_return;
        if (isRecorded)
            endEntry(entry_->either("Vendre", "Enregistrer"),
                     entry_->either("C’est vendu.", "C’est enregistré dans ton stock."));
        else
            endEntry("Écran fermé", "Rien n’a été enregistré.");
    }

    // The one way out of an entry, whether it was stopped, its scan or form was closed, or it was
    // recorded.
    void endEntry(const QString& question, const QString& reply) {
        silenceSounds(providers());
        add(question, reply);
        entry_.reset();
        // Makes a request that is still under way stale, so its answer can't come after the end,
        // nor change the phase set below.
        ++lastRequest_;
        setPhase(Phase::repos);
    }

    // --- look

    View problem() {
        // again_ is empty after showProblem, so the button appears only for a request that can be
        // repeated as it was.
        if (problem_.isEmpty()) return {};
        const AppButton retry{
            .label = "Réessayer", .look = ButtonLook::Outline, .size = ButtonSize::Small, .onTap = [this] {
                again_();
            }};
        const View text = LiveRegion{Text{problem_, {.color = themeOf(context()).destructive}}};
        return Row{.gap = gap12, .children = {Expanded{text}, again_ ? View{retry} : View{}}};
    }

    View choices() {
        // While an answer is awaited the buttons stay in place but lose their action.
        const bool isIdle = phase_ == Phase::repos;
        if (!entry_) {
            Wrap all{.gap = gap8, .rowGap = gap8};
            // Watched and not just read, so the suggestions follow a change of session while the
            // page is open.
            const auto& session = context().watch(sessionProvider).session;
            for (const Suggestion& each : suggestions)
                if (canAccess(each.page, session))
                    all.children.push_back(
                        ChoicePill{.label = each.label, .onTap = actionIf(isIdle, [each, this] {
                                                            start(askAssistant(each.intent, each.label, false));
                                                        })});
            return all;
        }
        const auto stop = [this] {
            endEntry("Arrêter",
                     entry_->either("Vente arrêtée, rien n’a été vendu.", "Entrée arrêtée, rien n’a été enregistré."));
        };
        const AppButton nobody{.label = entry_->either("Sans client", "Sans fournisseur"),
                               .look = ButtonLook::Outline,
                               .size = ButtonSize::Small,
                               .onTap = actionIf(isIdle, [this] { continueWithoutName(); })};
        const AppButton contacts{.label = "Mes contacts",
                                 .look = ButtonLook::Outline,
                                 .size = ButtonSize::Small,
                                 .icon = "book-user",
                                 .onTap = actionIf(isIdle, [this] { start(takeContact()); })};
        const bool isParty = entry_->step == ToldEntry::Party;
        // Contacts serve for suppliers only; a client needs an id, which a phone contact can't
        // give.
        const bool hasContacts = !entry_->isSale && isOffered(context(), contactsChannel);
        return Row{.gap = gap8,
                   .along = Along::End,
                   .children = {AppButton{.label = "Arrêter",
                                          .look = ButtonLook::Ghost,
                                          .size = ButtonSize::Small,
                                          .onTap = actionIf(isIdle, stop)},
                                isParty ? View{nobody} : View{}, isParty && hasContacts ? View{contacts} : View{}}};
    }

    QString hint() const {
        if (phase_ == Phase::envoi) return "Un instant…";
        if (entry_ && entry_->step == ToldEntry::Amount) return "Touchez et dites le prix";
        if (entry_ && entry_->step == ToldEntry::Party)
            return entry_->either("Touchez et dites le client", "Touchez et dites le fournisseur");
        return "Touchez et parlez";
    }

    // Only for the recording phase, in which recorder_ is set: listen() makes it before that phase
    // begins, and submit() leaves the phase before taking it.
    View listening() {
        const AppButton cancel{
            .label = "Annuler", .look = ButtonLook::Outline, .size = ButtonSize::Small, .onTap = [this] {
                stopListening();
            }};
        const QString time = formatRecordingClock(listened()) + " / " + formatRecordingClock(longestSpeech);
        return Row{
            .gap = gap12,
            .children = {cancel, Text{time, {.equalFigures = true}}, Expanded{LiveLevelBars{recorder_->levels()}}}};
    }

    View panel(const Theme& theme) {
        const bool isListening = phase_ == Phase::enregistrement;
        const View words = isListening ? listening() : Text{hint(), {.color = theme.mutedText, .maxLines = 1}};
        // What a tap does is chosen when the panel is built. Both listen() and submit() check the
        // phase once more, so a tap on an outdated button does nothing.
        const Microphone button{phase_, actionIf(phase_ != Phase::envoi,
                                                 [this, isListening] { start(isListening ? submit() : listen()); })};
        const Column beside{.gap = gap12, .children = {isListening ? View{} : choices(), words}};
        return Column{
            .gap = gap12,
            .children = {problem(), Row{.gap = gap16, .across = Across::End, .children = {Expanded{beside}, button}}}};
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const View talk = AssistantTalk{exchanges_, phase_ == Phase::envoi, scroll_};
        const View foot =
            Box{.padding = {gap12, gap12}, .border = {theme.hairline, 1, Qt::TopEdge}, .child = panel(theme)};
        const Column all{.children = {Expanded{talk}, foot}};
        const double margin = isWideLayout(context) ? pageMargin : gap12;  // around the texts, which stand 12 inside
        // The box is wider than the texts by a margin on each side, and its padding leaves out the
        // 12 that the parts add themselves, so the texts come out readableWidth wide. In a narrow
        // layout the margin is gap12 and the padding comes to 0.
        const View body =
            Row{.along = Along::Center,
                .across = Across::Stretch,
                .children = {Box{.width = readableWidth + 2 * margin, .padding = {margin - gap12, 0}, .child = all}}};
        // The guard holds only while an entry is running; questions alone don't keep the user
        // here.
        return UnsavedInputGuard{.child = TitledSection{.title = assistantName,
                                                        .subtitle = "Ton assistante, en wolof.",
                                                        .body = body,
                                                        .maxWidth = readableWidth},
                                 .holds = entry_.has_value()};
    }

    Phase phase_ = Phase::repos;
    // Set from the start of listen() until submit() takes it or stopListening() drops it.
    std::shared_ptr<Recorder> recorder_;
    double began_ = 0;  // to listen
    Timer clock_, end_;
    std::vector<Exchange> exchanges_;
    // Empty during plain questions. Code that goes on after a wait may use it only when the wait's
    // result rules out that the entry has ended.
    std::optional<ToldEntry> entry_;
    QString problem_;
    // Only ever raised, so a number is never given twice.
    int lastRequest_ = 0;
    Promise<Nothing> seen_;        // given once the user is back
    std::function<void()> again_;  // repeats the request that failed last
    const ScrollControl scroll_;
    Subscription pages_;
};
OpenedPart AssistantScreen::open() { return openState<AssistantScreen>(); }
