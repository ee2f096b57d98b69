/*
 * Tells Qt's accessibility layer what the tree of parts says: names, roles, states and actions.
 * Walks over the tree gather the things to be read on one widget, in order, and that widget's
 * interface offers them as its children. A child with a widget answers through its own interface,
 * while a painted one gets an interface that finds its part again by index. The tree is asked anew
 * at each question, so counts, indices and names follow it as it changes. Announcements take
 * another way: they are interfaces of their own, which appear as the last child of their window.
 */
#include "engine/views/spoken.h"

#include <deque>
#include <QAbstractButton>
#include <QAccessibleWidget>
#include <QLineEdit>
#include <set>

#include "engine/views/stage.h"
#include "engine/views/surface.h"

// Qt's own editors speak for themselves, under the name they were given.
bool isControl(const Part& part) {
    const QWidget* widget = part.widget();
    // A widget with neither a role nor a name is a mere surface: its content is read, but it isn't
    // a thing to act on.
    return widget && (part.spokenRole() != QAccessible::NoRole || !widget->accessibleName().isEmpty());
}

namespace {

// Only a part with a widget of its own can count as hidden here; for a painted one the answer is
// false.
bool isHidden(const Part& part) { return part.widget() && part.widget()->isHidden(); }

// True for the part itself or anything below it. A hidden part ends the search, so a dialog under
// a hidden widget silences nobody.
bool isDialogWithin(const Part& part) {
    return !isHidden(part) && (part.blocksKeysBelow() || std::ranges::any_of(part.children(), [](const Part* child) {
                                   return isDialogWithin(*child);
                               }));
}

// A dialog hides its earlier neighbours.
std::span<Part* const> readableChildren(const Part& part) {
    const auto& children = part.children();
    // Goes from the last child to the second, so the latest dialog wins. With a page, a dialog and
    // a note as children, it stops at index 1 and yields the dialog and the note. Index 0 needs no
    // test, as nothing comes before it, and an empty list falls through.
    for (size_t first = children.size(); first-- > 1;)
        if (isDialogWithin(*children[first])) return std::span{children}.subspan(first);
    return children;
}

// Checks each step up to the root: one dialog beside any ancestor, later in the order, is enough
// to silence the part. A part without a parent is read.
bool isRead(const Part& part) {
    for (const Part *each = &part, *parent = each->parent(); parent; each = parent, parent = each->parent())
        if (std::ranges::count(readableChildren(*parent), each) == 0) return false;
    return true;
}

// Lists a part before its children, which gives the reading order. It doesn't go into a child with
// a widget, because that widget's own interface lists what is in it; going on would offer the same
// things twice.
void collectSpoken(const Part& part, std::vector<Part*>& found) {
    for (Part* child : readableChildren(part)) {
        if (isHidden(*child)) continue;
        if (child->widget() || !child->spokenText().isEmpty()) found.push_back(child);
        if (!child->widget()) collectSpoken(*child, found);
    }
}

void collectRoles(const Part& part, std::set<QAccessible::Role>& roles) {
    for (const Part* child : part.children()) {
        // A control that has just a name adds NoRole, so a dialog that holds one beside its
        // entries isn't taken for a menu.
        if (isControl(*child)) roles.insert(child->spokenRole());
        collectRoles(*child, roles);
    }
}

// A dialog that offers nothing but entries is a menu.
QAccessible::Role roleOfDialog(const Part& dialog) {
    std::set<QAccessible::Role> roles;
    collectRoles(dialog, roles);
    // The set must be exactly the one role: ten entries give a PopupMenu, while entries and a
    // button, or no controls at all, give a Dialog.
    return roles == std::set{QAccessible::MenuItem} ? QAccessible::PopupMenu : QAccessible::Dialog;
}

// Gathers plain texts for a name. Controls are left out along with all that is in them, as they
// are read by themselves. A part that hides its child text still adds its own.
void collectTexts(const Part& part, QStringList& texts) {
    for (const Part* child : part.children()) {
        if (isHidden(*child) || isControl(*child)) continue;
        if (const QString text = child->spokenText(); !text.isEmpty()) texts << text;
        if (!child->hidesChildText()) collectTexts(*child, texts);
    }
}

// Adds nothing of its own to the wrapper: the type is the mark that titleWithin looks for.
class PageTitlePart final : public WrappingPart<PageTitle> {};

// Depth first, so the first title in child order is found, however deep it lies.
const Part* titleWithin(const Part& part) {
    for (const Part* child : part.children()) {
        if (isHidden(*child)) continue;
        if (dynamic_cast<const PageTitlePart*>(child)) return child;
        if (const Part* title = titleWithin(*child)) return title;
    }
    return nullptr;
}

}  // namespace

std::vector<Part*> spokenWithin(const Part& part) {
    std::vector<Part*> found;
    collectSpoken(part, found);
    return found;
}

// The name set on the widget goes before the part's own text, and that before the texts below it.
// A row that holds "Milk" and "2 litres" and has neither of the first two is called "Milk, 2
// litres".
QString spokenName(const Part& part) {
    if (part.widget() && !part.widget()->accessibleName().isEmpty()) return part.widget()->accessibleName();
    if (const QString own = part.spokenText(); !own.isEmpty()) return own;
    QStringList texts;
    collectTexts(part, texts);
    return texts.join(", ");
}

QString spokenTitle(const Part& part) {
    if (const Part* title = titleWithin(part)) return spokenName(*title);
    QStringList texts;
    collectTexts(part, texts);
    // Without a title the first text has to do; value(0) gives an empty string when there is none.
    return texts.value(0);
}

OpenedPart PageTitle::open() { return std::make_unique<PageTitlePart>(); }

// The nearest ancestor that hides its child text or is a control decides. A control without a text
// of its own gets its name from the texts below, so reading them again would double them. One with
// its own text leaves them out of its name, so they stay readable.
bool isSaidAbove(const Part& part) {
    for (const Part* above = part.parent(); above; above = above->parent()) {
        if (above->hidesChildText()) return true;
        if (isControl(*above)) return above->spokenText().isEmpty();
    }
    return false;
}

// --- screen readers

namespace {

// The positions in this list are the child indices that PartAccessible hands out and
// PaintedAccessible looks up, so both must use the same list. Painted texts already said by a
// control above are dropped; widgets stay, whatever is above them.
std::vector<Part*> accessibleOn(const QObject* widget) {
    const Part* part = partOn(widget);
    if (!part) return {};
    auto found = spokenWithin(*part);
    std::erase_if(found, [](const Part* each) { return !each->widget() && isSaidAbove(*each); });
    return found;
}

// Has no widget of its own.
class PlainAccessible : public QAccessibleInterface {
public:
    explicit PlainAccessible(QWidget* host) : host_{host} {}

    QObject* object() const override { return nullptr; }
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(host_); }
    QAccessibleInterface* child(int) const override { return nullptr; }
    QAccessibleInterface* childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface*) const override { return -1; }
    void setText(QAccessible::Text, const QString&) override {}

protected:
    // Turns null when the widget is destroyed, since Qt may hold on to this interface for longer
    // than that.
    QPointer<QWidget> host_;
};

// A painted text or picture: the n-th thing said on its widget. It is looked up each time, for parts come and go.
class PaintedAccessible final : public PlainAccessible {
public:
    PaintedAccessible(QWidget* host, int index) : PlainAccessible{host}, index_{index} {}

    bool isValid() const override { return part(); }
    QString text(QAccessible::Text kind) const override {
        return part() && kind == QAccessible::Name ? part()->spokenText() : QString{};
    }
    QRect rect() const override {
        if (!part()) return {};
        const QRect bounds = part()->boundsOnHost().toAlignedRect();
        return {part()->host()->mapToGlobal(bounds.topLeft()), bounds.size()};
    }
    QAccessible::Role role() const override {
        const auto own = part() ? part()->spokenRole() : QAccessible::NoRole;
        // Parts without a role are painted text, which readers know as StaticText.
        return own == QAccessible::NoRole ? QAccessible::StaticText : own;
    }
    QAccessible::State state() const override {
        QAccessible::State state = part() ? part()->spokenState() : QAccessible::State{};
        state.readOnly = true;
        state.invalid = !part();
        return state;
    }

private:
    const Part* part() const {
        const auto all = accessibleOn(host_);
        // Null when the list has become shorter, or when a widget now stands at this index. The
        // interface then reports itself invalid, and it comes back to life once a painted part is
        // there again.
        return index_ < int(all.size()) && !all[index_]->widget() ? all[index_] : nullptr;
    }

    int index_;
};

class AnnouncementAccessible final : public PlainAccessible {
public:
    AnnouncementAccessible(QWidget* host, QString text) : PlainAccessible{host}, text_{std::move(text)} {}

    bool isValid() const override { return host_; }
    QString text(QAccessible::Text kind) const override { return kind == QAccessible::Name ? text_ : QString{}; }
    QRect rect() const override { return host_ ? QRect{host_->mapToGlobal(QPoint{}), host_->size()} : QRect{}; }
    QAccessible::Role role() const override { return QAccessible::Notification; }
    QAccessible::State state() const override { return {}; }

    // The last announcement stays at the end of its window, to be read again.
    static QAccessibleInterface* on(const QWidget* host) {
        auto* last = latest.empty() ? nullptr : QAccessible::accessibleInterface(latest.back());
        // The cast holds because sayIt alone fills the list, with interfaces of this class. Only
        // the very last announcement counts: if it was made in another window, this one shows
        // none.
        return last && static_cast<AnnouncementAccessible*>(last)->host_ == host ? last : nullptr;
    }
    void sayIt() {
        // From here on Qt owns the interface, so it is removed through deleteAccessibleInterface
        // below and not with delete.
        latest.push_back(QAccessible::registerAccessibleInterface(this));
        QAccessibleEvent appears{this, QAccessible::ObjectShow};
        QAccessible::updateAccessibility(&appears);
        constexpr size_t mostAtOnce = 8;  // readers ask for the words a moment later
        if (latest.size() <= mostAtOnce) return;
        // Each call adds one and removes at most one: the ninth announcement drops the first, and
        // eight remain.
        QAccessible::deleteAccessibleInterface(latest.front());
        latest.pop_front();
    }

private:
    inline static std::deque<QAccessible::Id> latest;
    QString text_;
};

class PartAccessible final : public QAccessibleWidget {
public:
    explicit PartAccessible(QWidget* widget) : QAccessibleWidget{widget, QAccessible::Client} {}
    ~PartAccessible() override {
        // Painted interfaces belong to no QObject, so Qt wouldn't drop them along with the widget.
        for (const auto& [index, id] : painted_) QAccessible::deleteAccessibleInterface(id);
    }

    int childCount() const override {
        return int(accessibleOn(widget()).size()) + (AnnouncementAccessible::on(widget()) ? 1 : 0);
    }
    QAccessibleInterface* child(int index) const override {
        const auto all = accessibleOn(widget());
        // The announcement comes right after the parts: with two parts, 0 and 1 are theirs and 2
        // is the announcement, or null if there is none. This must agree with childCount.
        if (index == int(all.size())) return AnnouncementAccessible::on(widget());
        if (index < 0 || index > int(all.size())) return nullptr;
        if (all[index]->widget()) return QAccessible::queryAccessibleInterface(all[index]->widget());
        // Made once for each index and then reused, so that asking twice gives the same pointer;
        // indexOfChild compares pointers and would fail otherwise.
        auto known = painted_.find(index);
        if (known == painted_.end()) {
            auto* made = new PaintedAccessible{widget(), index};
            known = painted_.emplace(index, QAccessible::registerAccessibleInterface(made)).first;
        }
        return QAccessible::accessibleInterface(known->second);
    }
    int indexOfChild(const QAccessibleInterface* child) const override {
        for (int i = 0; child && i < childCount(); ++i)
            if (this->child(i) == child) return i;
        return -1;
    }

    QString text(QAccessible::Text kind) const override {
        if (kind != QAccessible::Name) return QAccessibleWidget::text(kind);
        // A control is named by all it says, a dialog by its title alone, as its content is read
        // separately. A part that is both counts as a control, here and in role().
        return control() ? spokenName(*control()) : dialog() ? spokenTitle(*dialog()) : QAccessibleWidget::text(kind);
    }
    QAccessible::Role role() const override {
        return control() ? control()->spokenRole() : dialog() ? roleOfDialog(*dialog()) : QAccessibleWidget::role();
    }
    QAccessible::State state() const override {
        QAccessible::State state = QAccessibleWidget::state();
        state.modal = dialog() != nullptr;
        if (!control()) return state;
        const QAccessible::State own = control()->spokenState();
        // Just these three come from the part. Whether it is enabled, focused or visible stays as
        // Qt reads it from the widget.
        state.checkable = own.checkable;
        state.checked = own.checked;
        state.selected = own.selected;
        return state;
    }

    QStringList actionNames() const override {
        QStringList names = QAccessibleWidget::actionNames();
        if (button() && button()->isEnabled()) names.prepend(pressAction());
        if (control())
            for (const SpokenAction& action : control()->spokenActions()) names << action.name;
        return names;
    }
    void doAction(const QString& name) override {
        // Goes through click(), so the button's signals fire as with a mouse, and a disabled
        // button does nothing.
        if (name == pressAction() && button()) return button()->click();
        if (control())
            for (const SpokenAction& action : control()->spokenActions())
                if (action.name == name) return callSafely(action.run);
        QAccessibleWidget::doAction(name);
    }

private:
    // None for surfaces that only hold others, and while the widget is going away.
    const Part* control() const {
        const Part* part = partOn(widget());
        return part && isControl(*part) ? part : nullptr;
    }
    const Part* dialog() const {
        const Part* part = partOn(widget());
        return part && part->blocksKeysBelow() ? part : nullptr;
    }
    QAbstractButton* button() const { return qobject_cast<QAbstractButton*>(widget()); }

    // Ids of the painted interfaces by child index. It is mutable because child() is const but
    // makes them on demand.
    mutable std::map<int, QAccessible::Id> painted_;
};

// Qt's own says that every letter is a run of attributes that ends before it, and readers then leave out the last one:
// 25000 is read as 2500. It also describes a field by its hint, which sounds as if that amount were typed in.
class LineAccessible final : public QAccessibleWidget,
                             public QAccessibleTextInterface,
                             public QAccessibleEditableTextInterface {
public:
    explicit LineAccessible(QLineEdit* line) : QAccessibleWidget{line, QAccessible::EditableText} {}

    void* interface_cast(QAccessible::InterfaceType type) override {
        // The casts matter: with several bases, each interface lies at its own address in the
        // object, and a void pointer to the whole would be read as the wrong one.
        if (type == QAccessible::TextInterface) return static_cast<QAccessibleTextInterface*>(this);
        if (type == QAccessible::EditableTextInterface) return static_cast<QAccessibleEditableTextInterface*>(this);
        return QAccessibleWidget::interface_cast(type);
    }
    QString text(QAccessible::Text kind) const override {
        // The displayed text, not the real one: a password reaches the reader as the same mask
        // that is on screen. All the text methods below build on it, so their positions agree.
        return kind == QAccessible::Value ? shown() : QAccessibleWidget::text(kind);
    }
    QAccessible::State state() const override {
        QAccessible::State state = QAccessibleWidget::state();
        state.readOnly = line().isReadOnly();
        state.editable = !line().isReadOnly();
        state.passwordEdit = line().echoMode() != QLineEdit::Normal;
        state.selectableText = true;
        return state;
    }

    // --- what it holds
    QString text(int start, int end) const override { return shown().mid(start, end - start); }
    int characterCount() const override { return int(shown().size()); }
    // The whole text is one run, whichever position is asked for: 0 to 5 for "25000".
    QString attributes(int, int* start, int* end) const override {
        *start = 0;
        *end = characterCount();
        return {};
    }
    // The area of the whole field stands for each character.
    QRect characterRect(int) const override { return rect(); }
    int offsetAtPoint(const QPoint& point) const override {
        return line().cursorPositionAt(line().mapFromGlobal(point));
    }
    // Moving the caret there makes the field scroll, so the caret doesn't stay where it was.
    void scrollToSubstring(int start, int) override { line().setCursorPosition(start); }

    // --- caret and selection
    int cursorPosition() const override { return line().cursorPosition(); }
    void setCursorPosition(int position) override { line().setCursorPosition(position); }
    int selectionCount() const override { return line().hasSelectedText() ? 1 : 0; }
    // Without a selection, selectionStart() is -1; the lower bound turns that into an empty range
    // at 0.
    void selection(int, int* start, int* end) const override {
        *start = std::max(0, line().selectionStart());
        *end = *start + line().selectionLength();
    }
    // A line has room for one selection, so adding one replaces the one before.
    void addSelection(int start, int end) override { line().setSelection(start, end - start); }
    void setSelection(int, int start, int end) override { addSelection(start, end); }
    void removeSelection(int) override { line().deselect(); }

    // --- changes
    void deleteText(int start, int end) override { replaceText(start, end, {}); }
    void insertText(int at, const QString& text) override { replaceText(at, at, text); }
    // Deleting comes here with an empty text and inserting with an empty range. insert() puts the
    // text in place of the selection, or at the caret if there is none: 1 to 2 of "25000" replaced
    // by "7" gives "27000". It also keeps to the field's validator and length limit, which setting
    // the text directly would not.
    void replaceText(int start, int end, const QString& text) override {
        // QLineEdit refuses typing when read-only but not calls from code, so the check has to be
        // here.
        if (line().isReadOnly()) return;
        line().setCursorPosition(start);
        line().setSelection(start, end - start);
        line().insert(text);
    }

private:
    QLineEdit& line() const { return *static_cast<QLineEdit*>(widget()); }
    QString shown() const { return line().displayText(); }
};

}  // namespace

void speakToScreenReaders() {
    // The static makes the factory go in once, however often this is called.
    static const bool isReady = [] {
        QAccessible::installFactory([](const QString&, QObject* object) -> QAccessibleInterface* {
            // Fields are tested first, so they get their own interface even if they belong to a
            // part. For objects without a part null is returned, and Qt goes on to its own
            // interfaces.
            if (auto* line = qobject_cast<QLineEdit*>(object)) return new LineAccessible{line};
            return partOn(object) ? new PartAccessible{static_cast<QWidget*>(object)} : nullptr;
        });
        return true;
    }();
    Q_UNUSED(isReady);
}

void announce(const Context& from, const QString& text) {
    // Nothing is deleted here, because sayIt hands the new object over to Qt. It is attached to
    // the stage and not to the part, so it can outlast the part that spoke.
    if (from.isShown() && !text.isEmpty()) (new AnnouncementAccessible{&from.part()->stage(), text})->sayIt();
}

// Announces its content when it opens and after updates that change its words.
class LiveRegion::State final : public ViewState<LiveRegion> {
    void opened() override { sayWhenThere(); }
    void updated(const LiveRegion&) override { sayWhenThere(); }
    void sayWhenThere() {
        // The name is gathered from the parts below, so it waits until the frame has put them in
        // place.
        afterFrame([this] {
            const QString text = spokenName(*context().part());
            // The text is remembered before isRead is asked, so words that changed behind a dialog
            // aren't said late when it closes. The same words twice in a row are said once; if the
            // text was empty in between, they are said again.
            if (std::exchange(said_, text) != text && isRead(*context().part())) announce(context(), text);
        });
    }
    View build(Context&) override { return view().child; }

    QString said_;
};
OpenedPart LiveRegion::open() { return openState<LiveRegion>(); }
