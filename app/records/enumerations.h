/*
 * Defines the shared choices and turns their members into text and back without a table for each
 * enumeration. spelling() cuts a member's name out of the function signature the compiler
 * provides, and memberCount() uses it to find where the members end; the lists and names are built
 * on these two. Members must therefore be numbered from 0 without gaps, as they are when no values
 * are given.
 */
#pragma once

#include <array>
#include <optional>
#include <QString>

// Choices that several folders share, in the order in which they are offered.

enum class StyleInterface { tolvi, ios };
enum class ModeTheme { systeme, clair, sombre };

enum class PeriodeVentes { tout, aujourdhui, semaine, mois };
enum class Periode { aujourdhui, septJours, ceMois, moisDernier, troisMois };  // of the statistics
enum class PeriodeBilan { mois, trimestre, tout };                             // of the report by model
enum class ModePaiement { especes, wave, orangeMoney, freeMoney, virement, cheque };
enum class GesteCaisse { ajouter, retirer, transferer };
enum class EtatDette { tout, enRetard, reglees, ouvertes };
enum class TypeFacture { tout, facture, recu, proforma };

enum class Rayon { telephone, tablette, montre, ecouteurs, accessoire, piece };  // kinds of article
enum class FiltreStock { tout, seuil, rupture };
enum class SensMouvement { entrer, sortir, ajuster };

enum class FamilleActivite { stock, ventes, annonces, commandes, equipe };  // of the team's journal

enum class TypeAnnonce { vente, recherche, arrivage };
enum class EtatAnnonce { active, masquee, epuisee };
enum class FiltreMesAnnonces { toutes, actives, masquees, epuisees };
enum class TriFil { recent, prixCroissant, prixDecroissant, populaire };
enum class SectionMarche { demandes, prix, opportunites, alertes };

enum class SensCommande { recues, envoyees };
enum class StatutCommande { enAttente, acceptee, payee, expediee, livree, refusee, annulee };
enum class CritereAvis { produitConforme, communication, engagement, etatTelephone, prix };
enum class PointFort { produitConforme, bonPrix, vendeurSerieux, reponseRapide, transactionRapide };
enum class ProblemeAvis {
    telephoneDifferent,
    etatDifferent,
    imeiDifferent,
    prixModifie,
    neRepondPlus,
    annulee,
    retard,
    autre
};

enum class EtatMessage { envoye, recu, lu };
enum class SuggestionAssistant {
    ventes,
    benefice,
    stock,
    dettes,
    presqueEpuise,
    meilleuresVentes,
    commandes,
    fonctionnement
};
enum class PhaseAssistant { repos, enregistrement, envoi };
enum class TonChiffre { neutre, positif, negatif, alerte };
enum class TonSite { neutre, positif, negatif, alerte };

template <class T>
concept Enumeration = std::is_enum_v<T>;

// A function with a deduced result can be called only after its definition, so code in this header
// that uses it has to stand below that.
template <Enumeration T>
constexpr auto membersOf();  // all, in their order

template <Enumeration T>
QString nameOf(T member);  // "sombre", as it is stored
template <Enumeration T>
QString textOf(T member);  // "ModeTheme.sombre"
template <Enumeration T>
std::optional<T> memberNamed(const QString& name);

// --- The compiler spells a member as "ModeTheme::sombre", and a number beyond the last one as "(ModeTheme)3".

template <auto member>
constexpr std::string_view spelling() {
    constexpr std::string_view function = __PRETTY_FUNCTION__;
    // The 9 is the length of "member = ", so start is the first character of the name.
    constexpr size_t start = function.rfind("member = ") + 9;
    // The last character is the bracket that closes the signature, hence the 1 taken off.
    return function.substr(start, function.size() - start - 1);
}

template <Enumeration T, int count = 0>
constexpr int memberCount() {
    // Counts up from 0 until a number has no name: ModeTheme has names for 0, 1 and 2, while 3 is
    // spelled with a leading bracket, so the count is 3. A gap in the numbering would end the
    // count there and hide the members after it. An enum class has int beneath it, so the cast
    // beyond the last member is allowed.
    if constexpr (spelling<T(count)>().front() == '(')
        return count;
    else
        return memberCount<T, count + 1>();
}

template <Enumeration T>
constexpr auto membersOf() {
    std::array<T, memberCount<T>()> members;
    // The position is the member's number, so the list follows the order of declaration.
    for (size_t i = 0; i < members.size(); ++i) members[i] = T(i);
    return members;
}

template <Enumeration T>
QString textOf(T member) {
    // Built once for each enumeration while compiling; a call only looks up its entry.
    static constexpr auto spellings = []<int... i>(std::integer_sequence<int, i...>) {
        return std::array{spelling<T(i)>()...};
    }(std::make_integer_sequence<int, memberCount<T>()>{});
    // The member's number is the index, so it has to be a declared member and not a number cast
    // from elsewhere.
    return QString::fromUtf8(spellings[size_t(member)]).replace("::", ".");
}

template <Enumeration T>
QString nameOf(T member) {
    // Takes what follows the last dot: "ModeTheme.sombre" gives "sombre".
    return textOf(member).section('.', -1);
}

template <Enumeration T>
std::optional<T> memberNamed(const QString& name) {
    // Tries the members in order and compares exactly, so "Sombre" gives nothing. Renaming a
    // member has the same effect on names that were stored before.
    for (const T member : membersOf<T>())
        if (nameOf(member) == name) return member;
    return std::nullopt;
}
