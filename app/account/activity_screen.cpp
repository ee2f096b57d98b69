/*
 * Shows the activity of a team as a list divided by day, with chips that filter it by member and
 * by family of action. The chosen filters live in a provider, while the screen's state remembers
 * the filters whose entries are on display. A tap on a chip stores new filters and invalidates
 * their log; the next build watches that log and decides when the display follows the choice. An
 * entry becomes a row that leads to a sale, an order, an article or a list, if its subject has
 * such a place.
 */
#include "app/account/pages.h"
#include "app/account/services/activity_log.h"
#include "app/account/services/team.h"
#include "app/core/openers.h"
#include "app/core/startup_values.h"
#include "app/kit/avatars.h"
#include "app/kit/chips.h"
#include "app/kit/list_page.h"
#include "app/kit/paging_footer.h"
#include "app/kit/sectioned_list.h"
#include "engine/views/lasting.h"

namespace {

QString iconOf(std::optional<FamilleActivite> family) {
    // An unknown family is treated as the team, whose case leaves the switch for the last return.
    // There is no default, so a compiler that checks switches can point out a family added later.
    switch (family.value_or(FamilleActivite::equipe)) {
        case FamilleActivite::stock: return "boxes";
        case FamilleActivite::ventes: return "shopping-bag";
        case FamilleActivite::annonces: return "megaphone";
        case FamilleActivite::commandes: return "package";
        case FamilleActivite::equipe: break;
    }
    return "users";
}

QString firstName(const QString& name) {
    // simplified() trims the ends and reduces inner runs of white space to one space, so the first
    // section is a real word: "  Awa   Diop" gives "Awa". An empty or blank name gives the
    // fallback.
    const QString first = name.simplified().section(' ', 0, 0);
    return first.isEmpty() ? "Quelqu’un" : first;
}

// --- filters

void setFilters(const Context& page, const ActivityFilters& filters) {
    // Choosing filters also invalidates the log kept for them, so entries seen before are loaded
    // anew. The refresh button and the opening of the screen rely on this: they set the filters
    // that are already there.
    page.providers().set(activityFiltersProvider, filters);
    page.providers().invalidate(activityLogProvider, filters);
}

// A second tap on the chip takes its filter off again.
template <class T>
ChoicePill filterChip(const Context& page, const QString& label, std::optional<T> ActivityFilters::*filter,
                      std::optional<T> value) {
    const ActivityFilters now = page.read(activityFiltersProvider);
    ActivityFilters next = now;
    // Only this chip's own field changes, so a member and a family can be combined. With the stock
    // family selected, its chip produces no value and the sales chip produces sales. The chips for
    // everything pass an empty value, so either branch clears the field.
    next.*filter = now.*filter == value ? std::nullopt : value;
    return {.label = label,
            .isSelected = now.*filter == value,
            .look = isWideLayout(page) ? ChipLook::Filter : ChipLook::Pill,
            .onTap = [page, next] { setFilters(page, next); }};
}

ChipRow memberChips(Context& page) {
    ChipRow row{{filterChip(page, "Tous", &ActivityFilters::member, {})}};
    const auto& team = page.watch(teamProvider);
    const auto& shop = page.watch(activeSpaceIdProvider);
    // The loaded team can belong to another shop than the active one. Its members are then left
    // out and the row keeps "Tous" alone. While no active shop is known, a loaded team is accepted
    // as it is.
    const bool isOfThisShop = team.hasData() && *team && (!shop || *shop == (*team)->shop);
    if (!isOfThisShop) return row;
    for (const TeamMember& member : (*team)->members) {
        // The optional is written out because the template deduces its type from this argument
        // too, and deduction would not convert a bare id.
        ChoicePill chip = filterChip(page, firstName(member.nom), &ActivityFilters::member, std::optional{member.id});
        if (member.photo) chip.leading = InitialsAvatar{.name = member.nom, .photo = *member.photo, .size = 16};
        row.chips.push_back(chip);
    }
    return row;
}

ChipRow familyChips(const Context& page) {
    ChipRow row{{filterChip(page, "Tout", &ActivityFilters::family, {})}};
    for (const FamilleActivite family : membersOf<FamilleActivite>()) {
        ChoicePill chip = filterChip(page, labelOf(family), &ActivityFilters::family, std::optional{family});
        chip.icon = iconOf(family);
        row.chips.push_back(chip);
    }
    return row;
}

View filterBar(Context& page, qint64 total) {
    const Theme& theme = themeOf(page);
    return Column{.gap = gap8,
                  .children = {memberChips(page), familyChips(page),
                               total > 0 ? Text{formatCountOf(total, "action"),
                                                {.size = theme.text.small, .color = theme.mutedText}}
                                         : View{}}};
}

// --- entries

struct EntryMark {
    ActiviteModel entry;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const QString icon = iconOf(familyOfAction(entry.action));
        const auto disc = [](double size, const QColor& fill, const View& mark) {
            return Box{
                .width = size, .height = size, .fill = fill, .radius = size / 2, .child = Aligned{.child = mark}};
        };
        // Without a named author, the icon of the action fills the whole disc. With one, the
        // avatar takes its place and the icon becomes a small badge.
        if (!entry.auteur || entry.auteur->nom.isEmpty()) return disc(32, theme.muted, Icon{icon, 16});
        const View who =
            InitialsAvatar{.name = entry.auteur->nom, .photo = entry.auteur->photo.value_or(""), .size = 32};
        // The box is 36 wide for an avatar of 32, and the badge is pinned to the corner of the
        // box, not of the avatar.
        return Stack{{Box{.width = 36, .height = 36, .child = Aligned{.x = 0, .y = 0, .child = who}},
                      Pinned{.right = 0, .bottom = 0, .child = disc(16, theme.card, Icon{icon, 11, theme.accent})}}};
    }
};

// Keeps what follows the last backslash of a qualified type name: "Models\Vente" gives "Vente". A
// name without a backslash stays whole, and a missing one gives an empty string.
QString subjectOf(const ActiviteModel& entry) { return entry.sujetType.value_or("").section('\\', -1); }

// The location where the entry's subject can be seen. It is empty when there is none.
QString linkOf(const ActiviteModel& entry) {
    static const std::map<QString, QString> lists{{"Vente", "/ventes"},       {"Achat", "/achats"},
                                                  {"Client", "/clients"},     {"Paiement", "/paiements"},
                                                  {"ArticleStock", "/stock"}, {"Stock", "/stock"}};
    const QString subject = subjectOf(entry);
    // An order has a page of its own but no list in the map. Without an id it falls through to the
    // search, finds nothing and gets no link.
    if (subject == u"Commande" && entry.sujetId) return QString{"/commandes/%1"}.arg(*entry.sujetId);
    const auto list = lists.find(subject);
    if (list == lists.end()) return {};
    const Json& article = jsonAt(entry.details, "produit_id");
    // Both stock subjects can lead on to one article. An integer 42 under "produit_id" gives
    // "/stock/42"; anything else there gives the plain list.
    const bool isArticle = list->second == u"/stock" && article.is_number_integer();
    return isArticle ? list->second + "/" + jsonText(article) : list->second;
}

void open(const Context& page, const ActiviteModel& entry) {
    // A sale without an id still leads to the list of sales. entryRow() attaches this action only
    // when linkOf() has a result, so the other branch gets no empty path.
    if (subjectOf(entry) == u"Vente" && entry.sujetId)
        start(openSaleDetail(page, *entry.sujetId));
    else
        goOrPush(page, linkOf(entry));
}

View entryRow(const Context& page, const ActiviteModel& entry) {
    const auto time = dateIn(entry.date);
    const bool hasAuthor = entry.auteur && !entry.auteur->nom.isEmpty();
    const auto amount = activityAmount(entry.details);
    return RecordListRow{.title = entry.libelle,
                         .subtitle = joinKnown({hasAuthor ? firstName(entry.auteur->nom) : "",
                                                time ? formatClockTime(*time) : "", activitySummary(entry.details)}),
                         .amount = amount ? formatMoney(amount) : "",
                         .leading = EntryMark{entry},
                         .onTap = actionIf(!linkOf(entry).isEmpty(), [page, entry] { open(page, entry); })};
}

std::vector<ListSection> sectionsOf(const Context& page, const std::vector<ActiviteModel>& entries) {
    std::vector<ListSection> sections;
    for (ActivityDay& day : activityDays(entries)) {
        // The row builder is called after this function has returned, so it must own its entries.
        // Sharing them lets copies of the section use one vector instead of duplicating it.
        const auto kept = std::make_shared<const std::vector<ActiviteModel>>(std::move(day.entries));
        sections.push_back(
            {day.label, int(kept->size()), [page, kept](int index) { return entryRow(page, (*kept)[index]); }});
    }
    return sections;
}

// The filtered case offers a way out: its button sets default filters, which takes off the member
// and the family in one step.
MessageState nothingIn(const Context& page, bool isFiltered) {
    if (!isFiltered)
        return {.icon = "users",
                .title = "Rien pour le moment",
                .message = "Chaque entrée de stock, vente, annonce ou commande de votre équipe apparaîtra ici."};
    return {.icon = "users",
            .title = "Rien pour ce filtre",
            .message = "Aucune action de ce membre ou de cette famille pour l’instant.",
            .actions = {AppButton{
                .label = "Tout afficher", .look = ButtonLook::Outline, .onTap = [page] { setFilters(page, {}); }}}};
}

}  // namespace

class ActivityScreen::State : public ViewState<ActivityScreen> {
    void opened() override {
        // Setting the filters just read is not idle. It invalidates their log, so that every
        // opening asks for fresh entries.
        shown_ = providers().read(activityFiltersProvider);
        setFilters(context(), shown_);
    }

    // The entries of the last filter stay for a moment, since the next ones are mostly there by then.
    void updateShown(const ActivityFilters& chosen, bool isLoading) {
        // Once the first load of the chosen log has ended, that log is displayed at once and the
        // timer stops. Until then the old entries stay for at most 300 ms. A running timer is not
        // started again, so quick taps on several chips do not prolong the delay.
        if (!isLoading) {
            shown_ = chosen;
            wait_.stop();
        } else if (shown_ != chosen && !wait_.isRunning()) {
            // Reads the provider again when the time is up, because another chip may have been
            // tapped since `chosen` was passed in.
            wait_ = after(300ms, [this] { shown_ = providers().read(activityFiltersProvider), rebuild(); });
        }
    }

    View build(Context& context) override {
        const ActivityFilters chosen = context.watch(activityFiltersProvider);
        const auto& next = context.watch(activityLogProvider, chosen);
        // Has to come before the list is made, since it can change shown_, which the next step
        // reads. A reload over existing data does not count as loading here.
        updateShown(chosen, !next.hasData() && next.isLoading);
        const auto log = listed(context, activityLogProvider, shown_, "Le journal n’a pas pu être chargé.");
        const ListPaging& paging = log.source.paging;
        // After a failed page, reaching the end of the list asks for nothing more. The footer
        // receives the error together with the action that loads on.
        const bool canGrow = !paging.isLoading && paging.error.isEmpty();
        const bool isAtEnd = log.records && !paging.hasMore;
        const SectionedList journal{
            .header = filterBar(context, paging.total),
            .state = log.source.state,
            .onRetry = log.source.onRetry,
            .sections = log.records ? sectionsOf(context, *log.records) : std::vector<ListSection>{},
            .empty = nothingIn(context, shown_ != ActivityFilters{}),
            .onNearEnd = actionIf(canGrow, paging.onMore),
            .footer =
                LoadMoreFooter{paging.isLoading, paging.error, isAtEnd ? "Vous avez tout vu." : "", paging.onMore}};
        return pageOf(context, journal, next.isLoading);
    }

    // While entries load, only the refresh button is busy. All other controls go on working.
    static View pageOf(const Context& context, const SectionedList& list, bool isLoading) {
        const View journal = lasting("journal", list);
        const char* title = "Activité";
        const View refresh =
            IconOnlyButton{.icon = "refresh-cw", .label = "Actualiser", .isBusy = isLoading, .onTap = [context] {
                               setFilters(context, context.read(activityFiltersProvider));
                           }};
        if (isWideLayout(context)) return TitledSection{.title = title, .actions = {refresh}, .body = journal};
        const ScreenTopBar bar{
            .title = title, .onBack = [context] { popOrGoDashboard(context); }, .actions = {refresh}};
        return Column{.children = {bar, Expanded{journal}}};
    }

    // The filters whose entries are on display. They differ from the provider's value only during
    // the short wait in updateShown().
    ActivityFilters shown_;
    Timer wait_;
};
OpenedPart ActivityScreen::open() { return openState<ActivityScreen>(); }
