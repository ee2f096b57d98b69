#include "app/frame/app_root.h"

#include <QDir>

#include "app/core/app_settings.h"
#include "app/core/destinations.h"
#include "app/core/held_pages.h"
#include "app/core/my_shops.h"
#include "app/core/offline_cache.h"
#include "app/core/old_data.h"
#include "app/core/preferences.h"
#include "app/core/redirect_guard.h"
#include "app/core/screens.h"
#include "app/core/unanswered_writes.h"
#include "app/core/write_once.h"
#include "app/frame/app_update.h"
#include "app/frame/frame_parts.h"
#include "app/frame/shell.h"
#include "app/frame/window_control.h"
#include "app/kit/code_scan.h"
#include "app/kit/toast.h"
#include "engine/channels/work_threads.h"
#include "engine/save_file.h"
#include "engine/views/overlay.h"
#include "engine/views/pages.h"

namespace {

// The colour of the user's shop, which becomes the accent.
const Provider<std::optional<QColor>> brandColorProvider{[](Ref& ref) -> std::optional<QColor> {
    if (!ref.watch(sessionProvider).session) return std::nullopt;
    const auto& shop = ref.watch(myShopProvider);
    return shop.hasData() && *shop ? parseBrandColor((*shop)->couleurMarque.value_or(QString{})) : std::nullopt;
}};

// The answer to a write was lost. Asks which of the records that have arrived meanwhile it made.
Task<std::optional<int>> askWhichArrived(Context from, std::vector<ArrivedRecord> arrived) {
    if (!from.isShown()) co_return std::nullopt;
    std::vector<Action> choices;
    for (const auto& [text, isAsTyped] : arrived)
        choices.push_back({.label = text,
                           .icon = "check",
                           .subtitle = isAsTyped ? "C’est ma saisie : ne rien ajouter"
                                                 : "Ma première version, sans mes corrections"});
    choices.push_back(
        {.label = "Enregistrer ma saisie", .icon = "plus", .subtitle = "Elle s’ajoute à ce qui est déjà là"});
    co_return co_await openActionSheet(from, "La connexion a coupé. Est-ce votre saisie ?", choices);
}

// Where the menu leads to what was written there: the service has other names for some of it.
QString menuPathOf(const QString& written) {
    if (isWithin(written, "/stocks")) return "/stock";
    if (isWithin(written, "/caisses")) return "/budget";
    if (written == u"/profil") return "/compte";
    if (!written.startsWith("/boutiques/")) return written;
    const QString part = written.section('/', 3, 3);
    return part.isEmpty() ? "/ma-boutique" : part == u"suivre" ? written : "/equipe";
}

bool worksFor(const SessionModel& session, std::optional<qint64> shop) {
    return std::ranges::find(session.espaces, shop, &EspaceCompte::boutiqueId) != session.espaces.end();
}

// The notices above the pages, whichever is shown.
struct SessionWatch {
    View child;
    class State;
};

class SessionWatch::State final : public ViewState<SessionWatch> {
    void opened() override {
        last_ = providers().read(sessionProvider).session;
        providers().set(windowProvider, context());
        providers().set(lostWriteQuestionProvider, [context = context()](std::vector<ArrivedRecord> arrived) {
            return askWhichArrived(context, std::move(arrived));
        });
        providers().set(mayCloseWindowProvider,
                        [context = context()] { return mayEndProgram(context, [] { ::start(closeWindow()); }); });
        providers().set(isWindowHeldProvider, [context = context()] { return isEntryHeld(context); });
        sessionChange_ = providers().listen([this] { sessionChanged(); }, sessionProvider);
        keyStoreChange_ = providers().listen([this] { tellOfKeyStore(); }, isKeyStoreMissingProvider);
        startup_ = providers().listen([this] { tellOfInterruptions(); }, startupGate);
        tellOfInterruptions();
    }
    bool isSignedIn() const { return providers().read(sessionProvider).session.has_value(); }

    void sessionChanged() {
        const auto before = std::exchange(last_, providers().read(sessionProvider).session);
        const bool isEntryHeld = ::isEntryHeld(context());
        if (before && !last_) {
            closeAllOverlays(context());
            told_.clear();
            if (!providers().read(heldPagesProvider)) startPageRound(providers());
        }
        if (before && last_ && before->boutiqueActive != last_->boutiqueActive) {
            closeAllOverlays(context());  // the notices tell of the shop that was left
            for (const Toast& notice : told_) showToast(context(), notice);
            // What the pages hold is for the shop that was left, and would go into the books of the next.
            if (last_->boutiqueActive && !worksFor(*last_, before->boutiqueActive)) startPageRound(providers());
        }
        if (before && last_ && before->utilisateur.id == last_->utilisateur.id) tellOfLostAccess(*before, isEntryHeld);
        tellOfKeyStore();
        tellOfInterruptions();
    }
    // Warns of something that concerns the user in whichever shop they go on.
    void warn(const QString& title, const QString& description) {
        told_.push_back({.title = title, .description = description, .isFailure = true, .time = 15s});
        showToast(context(), told_.back());
        forgetsTold_ = after(told_.back().time, [this] { told_.clear(); });
    }
    void tellOfLostAccess(const SessionModel& before, bool hadEntry) {
        for (const EspaceCompte& shop : before.espaces) {
            if (shop.role == u"proprietaire" || worksFor(*last_, shop.boutiqueId)) continue;
            const bool isEntryLost = hadEntry && shop.boutiqueId == before.boutiqueActive;
            warn("Vous n’avez plus accès à " + shop.nom,
                 QString{"Vous ne faites plus partie de son équipe"} +
                     (isEntryLost ? " : ce que vous aviez commencé n’y est pas enregistré." : ".") +
                     " En cas d’erreur, parlez-en à son patron.");
        }
        const auto isLost = [this](const Destination& page) { return !canAccess(page.path, last_); };
        const auto hasLost = [&](const MenuSection& menu) { return std::ranges::any_of(menu.entries, isLost); };
        if (before.boutiqueActive != last_->boutiqueActive || std::ranges::none_of(menuFor(before), hasLost)) return;
        closeIdleOverlays(context());  // they may show what is closed now
        warn("Vos accès ont été réduits",
             "Certaines pages ne s’ouvrent plus. En cas d’erreur, parlez-en à votre patron.");
    }
    void tellOfKeyStore() {
        if (hasToldOfKeyStore_ || !isSignedIn() || !providers().read(isKeyStoreMissingProvider)) return;
        hasToldOfKeyStore_ = true;
        warn("Votre session ne sera pas gardée",
             QString{isDiskFull(QDir::homePath()) ? "Le disque de cet ordinateur est plein : libérez de la place."
                                                  : "Le trousseau de cet ordinateur n’est pas disponible."} +
                 " Vous devrez vous reconnecter au prochain démarrage.");
    }
    // The program may have been ended, or the power cut, while something was being recorded.
    void tellOfInterruptions() {
        if (!isSignedIn() || !providers().read(startupGate).hasData()) return;
        for (const QString& path : takeInterruptedWrites(providers())) {
            const Destination* page = entryAbove(menuPathOf(path));
            if (!page || !canAccess(page->path, last_)) continue;
            showToast(context(),
                      {.title = "Un enregistrement a été interrompu",
                       .description = "Vérifiez dans « " + page->label + " » que votre dernière saisie y est.",
                       .isFailure = true,
                       .actionLabel = "Voir",
                       .onAction = wayTo(providers(), page->path),
                       .time = 15s});
        }
    }
    View build(Context&) override { return view().child; }

    std::optional<SessionModel> last_;
    std::vector<Toast> told_;  // and may be read still
    Timer forgetsTold_;
    bool hasToldOfKeyStore_ = false;
    Subscription sessionChange_, keyStoreChange_, startup_;
};

// The pages with the dialogs above them, and asleep below those that wait for the user of an expired session.
struct PageRounds {
    View pages;

    View build(Context& context) const {
        PageStack rounds{.background = themeOf(context).background};
        if (const auto& held = context.watch(heldPagesProvider))
            rounds.pages.push_back({held->round, {}, Transition::none});
        rounds.pages.push_back({context.watch(pageRoundProvider), OverlayHost{pages}, Transition::none});
        return rounds;
    }
};

// Dialogs cover all below the title bar, so that the window can always be moved and closed.
struct Content {
    bool isWide, isFramed, isTight;
    bool operator==(const Content&) const = default;

    View build(Context& context) const {
        const Column pages{.children = {UpdateSlot{}, Expanded{SessionWatch{PageRounds{Shell{isWide, isFramed}}}}}};
        return Box{.fill = themeOf(context).background,
                   .child = Column{
                       .children = {WindowTitleBar{}, Expanded{OverlayHost{pages, roomOfNotices(context)}},
                                    UsageRecorder{}, DataRefresh{}, PushMessages{},
                                    Provide<CloseGuards>{context.read(lastingWorkProvider), workBesideScreens()}}}};
    }

    // Notices stand in the title bar, between its text and its buttons, where they cover nothing. In a narrow window
    // they rather cover that text than the search below it; where even so a sentence has no room, it stands below,
    // above the search.
    Pinned roomOfNotices(const Context& context) const {
        const bool isTextThere =
            isWide && (context.watch(offlineStateProvider).isOffline || context.watch(oldDataProvider));
        if (isTight) return {.left = gap8, .top = gap8, .right = gap8};
        return {.left = isTextThere ? 350. : 96, .top = 1 - titleBarHeight, .right = 146};
    }
};

struct ThemedContent {
    bool isDark, isWide, isTight;
    Look look;
    bool operator==(const ThemedContent&) const = default;

    View build(Context& context) const {
        context.providers().set(isWideWindowProvider, isWide);
        const auto brand = context.watch(brandColorProvider);
        const bool isFramed = isWide && isPageFramed(context);
        return ThemeReveal{chooseTheme(isDark, isWide, brand, look), isFramed, Content{isWide, isFramed, isTight}};
    }
};

// Printed documents name clients, so they don't stay on the disk.
void forgetPrinted() {
    workThreads().start([] { QDir{printingFolder()}.removeRecursively(); });
}

bool isDark(Context& context) {
    switch (currentThemeMode(context)) {
        case ModeTheme::clair: return false;
        case ModeTheme::sombre: return true;
        case ModeTheme::systeme: return context.watch(isSystemDarkProvider);
    }
    return false;
}

}  // namespace

const Provider<std::function<bool()>> mayCloseWindowProvider{[](Ref&) { return std::function{[] { return true; }}; }};
const Provider<std::function<bool()>> isWindowHeldProvider{[](Ref&) { return std::function{[] { return false; }}; }};
const Provider<bool> isSystemDarkProvider{[](Ref&) { return false; }};
const Provider<bool> isWindowMinimisedProvider{[](Ref&) { return false; }};
const Provider<bool> isKeyStoreMissingProvider{[](Ref&) { return false; }};

class AppRoot::State final : public ViewState<AppRoot> {
    void opened() override {
        const auto review = [this] { reviewLocation(providers()); };
        sessionChange_ = providers().listen(review, sessionProvider);
        const auto claim = [this] { start(claimNotifications(providers())); };
        const auto begin = [review, claim] { review(), claim(); };  // the service has told the time by now
        gateChange_ = providers().listen(begin, startupGate);
        review();
        storedChange_ = providers().listen(claim, storedSessionProvider);
        userChange_ = providers().listen(forgetPrinted, userChangesProvider);
        forgetPrinted();
        everyMinute_ = every(1min, claim);  // the clock may be set meanwhile
        claim();
    }
    View build(Context& context) override {
        const Look look = currentInterfaceStyle(context) == StyleInterface::ios ? Look::Ios : Look::Tolvi;
        return ScanGun{Measured{[isDark = isDark(context), look](Context&, QSizeF room) -> View {
            return ThemedContent{isDark, room.width() >= wideLayoutBreakpoint, room.width() < 640, look};
        }}};
    }

    Subscription sessionChange_, gateChange_, storedChange_, userChange_;
    Timer everyMinute_;
};

OpenedPart AppRoot::open() { return openState<AppRoot>(); }
