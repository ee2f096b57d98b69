#pragma once

#include "app/kit/form.h"
#include "app/network/services/shops.h"

// The parts of the pages before the shop.

// In a wide window: what the product does on the left, the page on the right, and the way to the other entry page.
struct AuthPageFrame {
    QString title, subtitle;
    View notice = {};
    QString prompt, linkLabel, linkPath;
    View form;
    View build(Context& context) const;
};

// From one entry page to another. What was typed is given up only after a question.
void goToEntryPage(const Context& from, const QString& path);

// Between the parts of a centred page: less in low windows.
struct PageGap {
    double height = 24;
    bool operator==(const PageGap&) const = default;
};

// Stands above what a narrow entry page asks for.
struct EntryHeading {
    QString title, text = {};
    View build(Context& context) const;
};

// A short page in the middle of the window. It scrolls where it doesn't fit.
struct CentredPage {
    QString title = {}, subtitle = {};
    std::function<void()> onBack = {};
    std::vector<View> children;
    View foot = {};  // stays in sight
    View build(Context& context) const;
};

// The secret that opens an account today: four digits, or an old password for those who say so.
struct SecretField {
    QString codeLabel;
    QString passwordLabel = "Ancien mot de passe";
    FormText control;
    QString help = {};
    bool takesFocus = false;
    std::function<void(bool isPassword)> onKindChanged = {};
    std::function<void()> onFinished;  // after the fourth digit, or by Enter
    class State;
    static OpenedPart open();
};

// The logo and the photo of a shop that is about to open. Folded until somebody wants to choose one.
struct ShopImagesCard {
    ShopImages images;
    std::function<void(ShopImages images)> onChanged;
    class State;
    static OpenedPart open();
};

// Gives the images to the user's first shop, once it is open. The page with the form closes as soon as somebody is
// signed in, so a failure is told from a context around it, which has to be found beforehand.
Context contextAroundPages(const Context& page);
Task<void> giveShopImages(Context around, ShopImages images);

// A code for the phone on which the user is signed in already: scanned there, it signs in this computer too.
struct QrSignInPanel {
    std::function<void()> onUseNumber;
    class State;
    static OpenedPart open();
};

// Signs in with the identity that the user has with Apple, and opens an account for one that is new. It is shown only
// where the platform offers this.
struct AppleSignInButton {
    class State;
    static OpenedPart open();
};
