#pragma once

#include "app/records/account.h"
#include "engine/views/view.h"

// "Le saviez-vous ?": three short tips a day, in turn, about pages that the user may open.

struct Tip {
    QString titre, texte;
    std::optional<QString> chemin, action;  // where its button leads, and what it is called
    std::optional<QString> acces;           // the module it is about
    bool patronSeul = false;

    Fields fields() const;
};
using Tips = std::vector<Tip>;

extern const Loader<Tips> tipsProvider;  // written by the operators; without any, the built-in ones are shown
const Tips& builtInTips();

Tips tipsOfTheDay(const std::optional<SessionModel>& session, const QDate& today, const Tips& tips);

// It takes no room when there is no tip for the user.
struct DailyTipsCard {
    QDate day = now().date();
    class State;
    static OpenedPart open();
};
