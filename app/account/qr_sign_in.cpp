#include <QPainter>

#include "app/account/entry_parts.h"
#include "app/account/qr_squares.h"
#include "app/account/services/auth.h"
#include "app/kit/screen.h"
#include "engine/views/spoken.h"

namespace {

constexpr Millis pollPeriod = 2s;

// Every square is a whole number of pixels wide, since the code would blur otherwise.
void paintCode(QPainter& painter, const QRectF& bounds, const QImage& code) {
    const double ratio = painter.device()->devicePixelRatioF();
    constexpr int edge = 4;  // readers need so many empty squares around the code
    const double square = std::floor(bounds.width() * ratio / (code.width() + 2 * edge)) / ratio;
    QRectF area{0, 0, square * code.width(), square * code.height()};
    area.moveCenter(bounds.center());
    area.moveTo(std::round(area.x() * ratio) / ratio, std::round(area.y() * ratio) / ratio);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
    painter.drawImage(area, code);
}

// A text as a QR code: black, for a white ground.
View qrCode(const QString& text, double size) {
    const QImage code = qrSquares(text.toUtf8());
    return Spoken{
        .label = "Code QR de connexion",
        .child = Painted{.size = {size, size},
                         .paint = [code](QPainter& painter, const QRectF& bounds) { paintCode(painter, bounds, code); },
                         .inputs = {text}}};
}

View step(int number, const QString& text, const Theme& theme) {
    const View mark =
        Box{.width = 24,
            .height = 24,
            .border = {theme.border},
            .radius = 12,
            .child = Aligned{.child = Text{QString::number(number),
                                           {.size = theme.text.extraSmall, .weight = 500, .color = theme.mutedText}}}};
    return Row{.gap = gap12, .children = {mark, Shrinking{Text{text}}}};
}

}  // namespace

class QrSignInPanel::State final : public ViewState<QrSignInPanel> {
    void opened() override { start(showNewCode()); }
    void closed() override { poll_.stop(); }

    AuthService service() const { return AuthService{providers().read(apiClientProvider)}; }

    Task<void> showNewCode() {
        poll_.stop();
        ticket_.clear();
        error_.clear();
        rebuild();
        QString error;
        try {
            ticket_ = (co_await service().createQrLogin()).jeton;
        } catch (...) {
            error = failureMessage(std::current_exception(), "Le code n’a pas pu être affiché.");
        }
        if (!isShown()) co_return;
        error_ = error;
        if (error.isEmpty()) poll_ = every(pollPeriod, [this] { start(pollOnce()); });
        rebuild();
    }

    Task<void> pollOnce() {
        if (std::exchange(isPolling_, true)) co_return;
        std::optional<QrLoginStatus> status;
        try {
            status = co_await service().pollQrLogin(ticket_);
        } catch (...) {  // the next poll tries again
        }
        isPolling_ = false;
        if (!isShown()) co_return;
        if (isOutOfReach_ != !status) {
            isOutOfReach_ = !status;
            rebuild();
        }
        if (!status || status->state == QrLoginStatus::Pending) co_return;
        co_await (status->session ? accept(*status->session) : showNewCode());
    }

    Task<void> accept(SessionModel session) {
        poll_.stop();
        try {
            co_await openSession(providers(), session);
        } catch (...) {
            error_ = "Connexion impossible. Réessayez.";
            if (isShown()) rebuild();
        }
    }

    View code(double size) {
        if (!error_.isEmpty())
            return AppButton{
                .label = "Réessayer", .look = ButtonLook::Outline, .onTap = [this] { start(showNewCode()); }};
        if (ticket_.isEmpty()) return Spinner{24};
        return qrCode(signInCodePrefix + ticket_, size);
    }

    View message(const Theme& theme) const {
        const bool hasFailed = !error_.isEmpty();
        const QString lost = isOutOfReach_ ? "Connexion à Tolvi perdue, nouvel essai…" : "";
        return Aligned{.child = LiveRegion{Text{
                           hasFailed ? error_ : lost,
                           {.color = hasFailed ? theme.destructive : theme.mutedText, .align = TextAlign::Center}}}};
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const double gap = context.find<PageGap>().height;
        const double cardSize = gap < gap16 ? 160 : 232;  // the way to sign in by number is to be in sight, too
        const Theme& onPaper = chooseTheme(false, true);  // phones read only dark squares on a light ground
        const View card = withTheme(onPaper, Box{.width = cardSize,
                                                 .height = cardSize,
                                                 .fill = QColor{Qt::white},
                                                 .border = {onPaper.border},
                                                 .radius = theme.cardRadius,
                                                 .child = Aligned{.child = code(cardSize)}});
        const View steps = Column{
            .gap = gap / 2,
            .across = Across::Start,
            .children = {step(1, "Ouvrez Tolvi sur votre téléphone", theme),
                         step(2, "Mon compte → Connecter un ordinateur", theme), step(3, "Scannez ce code", theme)}};
        const View other = AppButton{.label = "Se connecter avec un numéro",
                                     .look = ButtonLook::Outline,
                                     .isWide = true,
                                     .onTap = view().onUseNumber};
        const View told = Box{.minHeight = 1.5 * gap, .padding = {0, gap4}, .child = message(theme)};
        const View guide = Column{.across = Across::Center, .children = {card, told, steps}};
        return Column{.gap = 0.75 * gap, .across = Across::Center, .children = {guide, other}};
    }

    QString ticket_, error_;
    bool isPolling_ = false, isOutOfReach_ = false;
    Timer poll_;
};
OpenedPart QrSignInPanel::open() { return openState<QrSignInPanel>(); }
