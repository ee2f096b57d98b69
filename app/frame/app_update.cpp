/*
 * Asks the service every hour which version it offers, has the platform fetch the installer, and
 * starts it when that disturbs nobody. An update that was found is first told in a bar, then
 * installed by a click or after a rest without input; a mandatory one doesn't wait for the rest.
 * Before an unasked try the version is written to a file, which outlives the program, so that an
 * installer that doesn't take isn't started over and over. Installers already waiting at the
 * platform pass the same check.
 */
#include "app/frame/app_update.h"

#include <QFile>

#include "app/core/app_settings.h"
#include "app/frame/frame_parts.h"
#include "app/kit/input_watch.h"
#include "app/kit/screen.h"
#include "engine/channels/channel_names.h"
#include "engine/save_file.h"
#include "engine/views/spoken.h"

namespace {

struct Update {
    QString version, address;
    bool isMandatory = false;
};

// Fails where the program isn't installed by itself: nothing is asked for then.
Task<std::optional<Update>> offeredUpdate(Providers providers) {
    const Json platform = co_await askPlatform(updatesChannel, "platform");
    const ApiClient client = providers.read(apiClientProvider);
    const Json answer =
        co_await client.getFresh("/application/version", {{"plateforme", platform}, {"version", appVersion()}});
    const Json offer = jsonAt(answer, "data");
    // Just a plain true counts as an offer. One without version or address throws, and
    // `checkForUpdate` then keeps the update it had.
    if (jsonAt(offer, "disponible") != true) co_return std::nullopt;
    co_return Update{.version = offer.at("version").get<QString>(),
                     .address = offer.at("url").get<QString>(),
                     .isMandatory = jsonAt(offer, "obligatoire") == true};
}

QString triedFile() { return supportFolder() + "/version_essayee"; }

// True once for each version: an installer that doesn't take would else end the program at every start.
bool takeOnlyTry(const QString& version) {
    // The file holds the version tried last: with 2.4.0 in it, 2.4.0 is turned down, while 2.5.0
    // takes its place and is let through. If the file can't be written there is no try either,
    // since the next start wouldn't know of it.
    QFile tried{triedFile()};
    const bool wasTried = tried.open(QFile::ReadOnly) && tried.readAll() == version.toUtf8();
    tried.close();
    return !wasTried && trySaveFile(triedFile(), version.toUtf8());
}

enum class Installer { HasTakenOver, Waits, CanNotBeTrusted };

Task<Installer> startInstaller(QString version) {
    try {
        const Json hasStarted = co_await askPlatform(updatesChannel, "start", {{"version", version}});
        if (hasStarted == true) co_return Installer::HasTakenOver;
        // An installer that merely waits hasn't had its try, so the mark goes. After a takeover or
        // a failure it stays.
        QFile::remove(triedFile());
        co_return Installer::Waits;
    } catch (const ChannelFailure&) {
        co_return Installer::CanNotBeTrusted;
    }
}

// A line below the title bar.
struct UpdateReadyBanner {
    QString version;
    bool isInstalling = false;
    std::function<void()> onRestart;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        TextStyle style{.size = theme.text.extraSmall, .weight = 500, .color = theme.accent, .maxLines = 1};
        const QString text =
            isInstalling ? "Mise à jour en cours, Tolvi va se rouvrir…" : "Tolvi " + version + " est prête";
        const View news = LiveRegion{Text{text, style}};
        style.weight = 700;
        const View restart = isInstalling ? View{}
                                          : Tap{.onTap = onRestart,
                                                .spokenLabel = "Redémarrer pour mettre à jour",
                                                .role = Role::Link,
                                                .radius = theme.controlRadius,
                                                .child = Box{.padding = {gap8, 6}, .child = Text{"Redémarrer", style}}};
        return Box{
            .height = 28,
            .padding = {16, 0, gap8, 0},
            .fill = faded(theme.accent, 0.1),
            .child = Row{.gap = gap8, .children = {Icon{"refresh-cw", 14, theme.accent}, Expanded{news}, restart}}};
    }
};

// Parts compare as numbers, so 2.10.0 comes after 2.9.3, which as text it wouldn't. A part that is
// missing or isn't a number counts as 0, and those after the third are ignored: 2.4 equals 2.4.0.
std::array<int, 3> numbersOf(const QString& version) {
    const QStringList parts = version.split('.');
    return {parts.value(0).toInt(), parts.value(1).toInt(), parts.value(2).toInt()};
}

}  // namespace

bool isNewerThanInstalled(const QString& version) { return numbersOf(version) > numbersOf(appVersion()); }

Task<bool> startWaitingInstaller() {
    QStringList waiting;
    try {
        waiting = textsOf(co_await askPlatform(updatesChannel, "waiting"));
    } catch (const ChannelFailure&) {
    }
    // The loop relies on the newest being last. With 2.4.0 installed and 2.10.0, 2.3.0 and 2.5.0
    // waiting, 2.3.0 and 2.5.0 are forgotten and 2.10.0 is started. If the platform failed, the
    // list is empty and the answer false.
    std::ranges::sort(waiting, {}, numbersOf);
    for (const QString& version : waiting) {
        if (version != waiting.back() || !isNewerThanInstalled(version))  // the newest is enough
            callChannel(updatesChannel, "forget", {{"version", version}}, [](const Json&, const auto&) {});
        else if (takeOnlyTry(version) && co_await startInstaller(version) == Installer::HasTakenOver)
            co_return true;
    }
    co_return false;
}

class UpdateSlot::State final : public ViewState<UpdateSlot> {
    void opened() override {
        start(checkForUpdate());
        hourly_ = every(1h, [this] { start(checkForUpdate()); });
        pages_ = providers().listen([this] { tell(); }, openPagesProvider);
    }

    // The update found last stays while the service can't be asked.
    Task<void> checkForUpdate() {
        if (isLooking_ || isInstalling_) co_return;
        isLooking_ = true;
        std::optional<Update> found = ready_;
        try {
            found = co_await fetchedUpdate();
        } catch (const std::exception&) {
        }
        isLooking_ = false;
        // An installation may have begun during the wait. It reads `ready_` again when it fails,
        // so that has to stay as it is.
        if (!isShown() || isInstalling_) co_return;
        ready_ = found;
        // Once an offer is gone, the next one waits for its own pause or page change before the
        // bar shows.
        isTold_ = isTold_ && ready_;
        input_ = ready_ ? std::make_unique<InputWatch>([this](const QEvent&) { waitForRest(); }) : nullptr;
        // Without an update this clears the timers, whose callbacks count on `ready_`. A rest that
        // is already running isn't set back by a further look.
        if (!ready_ || !rest_.isRunning()) waitForRest();
        if (ready_ && ready_->isMandatory) installUnasked();
        rebuild();
    }

    Task<std::optional<Update>> fetchedUpdate() {
        const std::optional<Update> offer = co_await offeredUpdate(providers());
        // Refusal goes by address: the same version offered at another one is fetched. When the
        // platform throws instead of answering, nothing is refused, and the next hourly look tries
        // again.
        if (!offer || offer->address == refused_) co_return std::nullopt;
        const Json isThere =
            co_await askPlatform(updatesChannel, "fetch", {{"version", offer->version}, {"address", offer->address}});
        if (isThere == true) co_return *offer;
        refused_ = offer->address;
        co_return std::nullopt;
    }

    // The bar moves all that lies below it, so it comes while nobody is about to click there: in a pause, or with the
    // next page.
    void tell() {
        if (ready_ && !std::exchange(isTold_, true)) rebuild();
    }
    // Runs at each input while an update is ready, so both times count from the last one: 30
    // seconds bring the bar, 15 minutes the installation.
    void waitForRest() {
        rest_ = ready_ ? after(15min, [this] { installUnasked(); }) : Timer{};
        pause_ = ready_ && !isTold_ ? after(30s, [this] { tell(); }) : Timer{};
    }
    // One wrong answer of the service would else have every shop install the same version without end.
    void installUnasked() {
        if (!isNewerThanInstalled(ready_->version)) return;
        if (isEntryHeld(context())) return waitForRest();
        if (takeOnlyTry(ready_->version)) start(install());
    }
    void installNow() {
        // `mayEndProgram` gets this method to call later, and `ready_` is looked at afresh then,
        // as the update may be gone.
        if (!ready_ || !mayEndProgram(context(), [this] { installNow(); })) return;
        // The result is left aside: a click may repeat a try. The mark still keeps
        // `installUnasked` from trying this version again.
        takeOnlyTry(ready_->version);
        start(install());
    }

    Task<void> install() {
        if (isInstalling_) co_return;
        isInstalling_ = true;
        rest_.stop();
        rebuild();
        const Installer installer = co_await startInstaller(ready_->version);
        // After a takeover `isInstalling_` stays true, so the bar goes on saying that the program
        // will reopen.
        if (installer == Installer::HasTakenOver || !isShown()) co_return;
        isInstalling_ = false;
        // A try that failed before the bar was told of stays silent, for the user knows of no
        // update.
        if (isTold_) tellWhyNot(installer);
        if (installer == Installer::CanNotBeTrusted) {
            refused_ = std::exchange(ready_, std::nullopt)->address;
            isTold_ = false;
        }
        // Comes after `ready_` may have been cleared: a refused update ends the timers, a waiting
        // one gets another 15 minutes.
        waitForRest();
        rebuild();
    }

    void tellWhyNot(Installer installer) {
        if (installer == Installer::Waits)
            return showToast(context(), {.title = "La mise à jour attend",
                                         .description = "Terminez d’abord ce qui est commencé dans l’autre fenêtre."});
        showToast(context(), {.title = "La mise à jour n’a pas pu démarrer",
                              .description = "Vous pouvez continuer avec cette version.",
                              .isFailure = true});
    }

    View build(Context&) override {
        if (!ready_ || !(isTold_ || isInstalling_)) return nullptr;
        return UpdateReadyBanner{
            .version = ready_->version, .isInstalling = isInstalling_, .onRestart = [this] { installNow(); }};
    }

    std::optional<Update> ready_;
    QString refused_;  // its installer can't be trusted: not fetched again in this run, for lines cost money
    bool isTold_ = false, isLooking_ = false, isInstalling_ = false;
    std::unique_ptr<InputWatch> input_;
    Subscription pages_;
    Timer hourly_, rest_, pause_;
};

OpenedPart UpdateSlot::open() { return openState<UpdateSlot>(); }
