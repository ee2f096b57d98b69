#pragma once

#include <deque>
#include <memory>

#include "engine/clock.h"
#include "tests/service/received_request.h"

// The service that the program talks to, on this computer and in memory, with a sample shop: for the tests, ./run and
// ./look. It speaks as the real one does, and what is written changes what is read next.
//
//     who                                                       telephone       secret
//     Moussa Ndoye, who owns the shop Jamm Mobile               77 123 45 67    2580
//     Aïda Sène, employed there: sales, stock, clients          78 234 56 78    1470
//     an administrator of the service                           76 345 67 89    3690
//     Ousmane Diémé, who owns another shop and works there      70 456 78 90    1590
//     Binta Sagna, employed there, has to choose a code         77 567 89 01    2468
//     Habib Kane, employed there, with an old password          78 678 90 12    baobab-2019
//
// Debts 1 to 5 are one of each kind: owed by Awa Diop, partly paid to a supplier, late, settled, cancelled.
struct Login {
    const char* phone;
    const char* secret;
};
namespace logins {
inline constexpr Login owner{"77 123 45 67", "2580"}, employee{"78 234 56 78", "1470"},
    administrator{"76 345 67 89", "3690"}, memberOfTwoShops{"70 456 78 90", "1590"}, newcomer{"77 567 89 01", "2468"},
    oldPassword{"78 678 90 12", "baobab-2019"};
}

namespace server {
class World;
}

class LocalService {
public:
    // Port 0 takes a free one.
    explicit LocalService(quint16 port = 0);
    ~LocalService();

    QString url() const;  // http://127.0.0.1:PORT/api

    // A new session, as signing in answers it.
    Json signIn(const Login& login);
    void endAllSessions();

    // The requests received, oldest first. `line` is the beginning of "POST /dettes/7/regler".
    const std::deque<ReceivedRequest>& requests() const;
    const ReceivedRequest& lastRequest(const QString& line) const;  // fails when there was none
    int countRequests(const QString& line) const;
    void forgetRequests();

    // Faults, for the requests whose line begins with `line`: `times` times, or until behave().
    static constexpr int always = -1;
    void holdBack(const QString& line = {}, int times = always);  // until letGo(): it has arrived, and all is done
    void letGo();
    void answerSlowly(Millis wait, const QString& line = {}, int times = always);
    void failWith(int status, const QString& line = {}, int times = always);
    void refuseToken(const QString& line = {}, int times = always);
    void neverAnswer(const QString& line = {}, int times = always);
    void dropConnection(const QString& line = {}, int times = always);  // nothing was done
    void cutAnswer(const QString& line = {}, int times = always);       // in its middle, when all was done
    void loseAnswer(const QString& line = {}, int times = always);      // all of it, when all was done
    void answerInstead(const QByteArray& text, const QString& line = {}, int times = always);
    void behave();  // what was held back arrives, too

    // The facts behind the answers, to look up or to change.
    server::World& world();

    int daysBehind = 0;  // its clock, as each answer tells it

private:
    class Listener;
    std::unique_ptr<Listener> listener_;
};
