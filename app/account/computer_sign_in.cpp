/*
 * Reads the code on a computer's screen with the phone's camera and, after a question, lets that
 * computer into the user's account. Opening the page starts the camera, whose events then bring
 * either a picture to paint or codes to read. A code with the sign-in prefix goes on to validate,
 * which asks, sends the ticket and closes the page on success. Closing the page undoes what
 * opening it set up: the subscription, the event handler and the camera.
 */
#include <QImage>
#include <QPainter>

#include "app/account/pages.h"
#include "app/account/services/auth.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/screen.h"
#include "engine/channels/channel_names.h"
#include "engine/views/spoken.h"

namespace {

constexpr auto otherWay = " Sur l’ordinateur, connectez-vous avec votre code secret.";

// Fills the bounds without distortion by scaling to the larger ratio and cutting what sticks out.
// A 640 by 480 picture in 360 by 640 grows to about 853 by 640, so some 247 are cut off on each
// side. Without the clip they would be painted over the neighbours.
void paintCovering(QPainter& painter, const QRectF& bounds, const QImage& picture) {
    const QSizeF size = QSizeF{picture.size()}.scaled(bounds.size(), Qt::KeepAspectRatioByExpanding);
    QRectF area{{}, size};
    area.moveCenter(bounds.center());
    painter.setClipRect(bounds);
    painter.drawImage(area, picture);
}

struct ComputerSignInScreen {
    class State;
};

class ComputerSignInScreen::State final : public ViewState<ComputerSignInScreen> {
    void opened() override {
        start(scanCode());
        pages_ = providers().listen([this] { leaveOnceCovered(); }, openPagesProvider);
    }
    // The event handler captures this state, so it is taken away before the state goes. The stop
    // isn't waited for, and its answer is ignored.
    void closed() override {
        pages_ = {};
        answerChannel(cameraEventsChannel, {});
        callChannel(cameraChannel, "stop", Json::object(), [](const Json&, const auto&) {});
    }

    // The camera doesn't run behind another page.
    void leaveOnceCovered() {
        if (!isUppermost(context())) popPage(context());
    }

    Task<void> scanCode() {
        QString failure;
        try {
            // Permission comes first, and its question can take long: the camera is started only
            // if the page is still shown afterwards.
            if (co_await askPlatform(cameraChannel, "hasPermission") != true)
                failure =
                    "Tolvi a besoin de la caméra pour lire le code de l’ordinateur. Autorisez-la dans les réglages "
                    "du téléphone.";
            else if (isShown())
                co_await startCamera();
        } catch (const ChannelFailure& told) {
            failure = told.code == notAvailable ? "Ce téléphone ne permet pas la lecture de codes."
                                                : "La caméra n’a pas pu démarrer.";
            // Added only to failures that are thrown. A missing permission can be given in the
            // settings, so that message points there instead.
            failure += otherWay;
        }
        // Also runs after success, where the text is empty and build shows the camera.
        failure_ = failure;
        rebuild();
    }
    Task<void> startCamera() {
        // The handler is in place before the start, so that the first events find it. Each event
        // is answered once it is handled.
        answerChannel(cameraEventsChannel, [this](const QString& event, const Json& told, const Reply& reply) {
            event == u"seen" ? setPicture(told) : read(jsonAt(told, "codes"));
            reply.success();
        });
        co_await askPlatform(cameraChannel, "start");
    }

    void setPicture(const Json& told) {
        const auto pixels = told.at("pixels").get<QByteArray>();
        // A QImage made from a buffer doesn't own it, and pixels ends with this method: copy()
        // gives the picture its own memory. The format takes four bytes a pixel, so 640 by 480
        // needs 1,228,800 bytes.
        picture_ = QImage{reinterpret_cast<const uchar*>(pixels.constData()), told.at("width").get<int>(),
                          told.at("height").get<int>(), QImage::Format_RGB32}
                       .copy();
        rebuild();
    }

    void read(const Json& codes) {
        // The camera goes on reading while the question is open; without this, the same code would
        // ask again and again.
        if (isAsking_) return;
        for (const Json& code : codes) {
            const QString text = jsonText(code);
            // The first code with the prefix wins and the rest are left unread. What follows the
            // prefix is the ticket.
            if (text.startsWith(signInCodePrefix)) return start(validate(text.mid(QString{signInCodePrefix}.size())));
            message_ = "Ce code n’est pas un code Tolvi.";
            rebuild();
        }
    }

    Task<void> validate(QString ticket) {
        // Holds the mark until the coroutine ends, whichever way it does, so that another code can
        // be read after a refusal.
        const auto asking = markMeanwhile(isAsking_);
        const bool isSure = co_await showConfirmDialog(
            context(), {.title = "Connecter cet ordinateur ?",
                        .message = "Il aura accès à votre compte : stock, ventes et messages. Ne le faites que sur un "
                                   "ordinateur à vous.",
                        .confirmLabel = "Connecter"});
        if (!isSure || !isShown()) co_return;
        message_.clear();
        try {
            co_await AuthService{ApiClient{providers()}}.validateQrLogin(ticket);
            showToast(context(), {"Ordinateur connecté"});
            popPage(context());
        } catch (const ApiException& refusal) {
            // In doubt, the computer may be connected although the answer was lost, so the user is
            // told to look rather than that it failed.
            message_ =
                refusal.isInDoubt ? "La connexion a coupé : voyez si l’ordinateur est connecté." : refusal.message;
        }
    }

    View build(Context& context) override {
        const auto text = [](const QString& words, int weight) -> View {
            return Text{words, {.weight = weight, .color = Qt::white, .align = TextAlign::Center}};
        };
        // Only an aid for aiming: codes outside the square are read too.
        const View sight = Aligned{.child = Box{.width = 240, .height = 240, .border = {Qt::white, 3}, .radius = 16}};
        const auto paint = [picture = picture_](QPainter& painter, const QRectF& bounds) {
            paintCovering(painter, bounds, picture);
        };
        const View camera = picture_.isNull() ? View{} : Painted{.paint = paint};
        const View words = Column{.gap = gap8,
                                  .children = {message_.isEmpty() ? View{} : LiveRegion{text(message_, 600)},
                                               text("Sur l’ordinateur, ouvrez Tolvi : visez le code affiché.", 400)}};
        // A failure takes the place of both camera and square; the bar and the words below stay.
        const View seen = failure_.isEmpty()
                              ? View{Stack{{camera, sight}}}
                              : Aligned{.child = Box{.padding = gap24, .child = LiveRegion{text(failure_, 400)}}};
        const auto leave = [context] { popPage(context); };
        return Column{.children = {ScreenTopBar{.title = "Connecter un ordinateur", .onBack = leave},
                                   Expanded{Box{.fill = QColor{Qt::black}, .child = seen}},
                                   Box{.padding = gap24, .fill = QColor{Qt::black}, .child = words}}};
    }

    QImage picture_;
    QString message_, failure_;
    bool isAsking_ = false;
    Subscription pages_;
};

}  // namespace

Task<void> openComputerSignIn(Context from) { co_await pushPage(from, ComputerSignInScreen{}); }
