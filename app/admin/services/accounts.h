#pragma once

#include "app/core/paged_list.h"

// Everybody who has an account, and what the support does for them.

struct AccountEntry {
    qint64 id = 0;
    QString nom = "Compte", telephone, statut;
    std::optional<DateTime> vu;

    bool isSuspended() const { return statut == u"suspendu"; }
    Fields fields() const;
};
extern const PagedList<PageModel<AccountEntry>, QString> accountsProvider;  // by what is searched

struct ScreenHabit {
    QString ecran;
    qint64 jours = 0, ouvertures = 0;  // within 30 days

    Fields fields() const;
};

struct AccountFile {
    QString nom = "Compte", telephone, email, ville, statut;
    bool estVerifie = false;
    std::optional<DateTime> inscritLe, vu;
    std::optional<QString> boutique;
    std::optional<double> ventes, appareils, clients, factures;
    std::vector<ScreenHabit> habitudes;

    bool isSuspended() const { return statut == u"suspendu"; }
    Fields fields() const;
};
extern const Loader<AccountFile, qint64> accountFileProvider;

// Each gives what the service says to it, which may be nothing. They fail with ApiException.
Task<QString> suspendAccount(Providers providers, qint64 id);
Task<QString> reactivateAccount(Providers providers, qint64 id);
Task<QString> verifyAccount(Providers providers, qint64 id);

// Replaces the account's own secret code. It is told this once and kept nowhere.
Task<QString> createOneTimeCode(Providers providers, qint64 id);
