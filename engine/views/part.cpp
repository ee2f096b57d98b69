#include "engine/views/part.h"

#include <cmath>
#include <QPainter>
#include <unordered_map>

#include "engine/views/lasting.h"
#include "engine/views/stage.h"

namespace {

// The former children of each part that is showing new ones at the moment, an inner part last: lasting ones are taken
// over from here.
std::vector<std::vector<std::unique_ptr<Part>>*> givingWay;

// The first byte of a key tells which parts last.
constexpr quint64 lastingMark = quint64{0x4c} << 56;
quint64 keyOf(const QString& id) { return qHash(id, 0x70176c5) >> 8; }
bool isLasting(quint64 key) { return key >> 56 == lastingMark >> 56; }

// Where the system enlarges by a fraction, pixels of the screen may be covered by half. Qt counts each as within the
// area or as outside of it, so the next ones are painted, too.
QRectF withEdge(const QRectF& area, const QPaintDevice& device) {
    const int edge = std::fmod(device.devicePixelRatio(), 1) == 0 ? 0 : 1;
    return area.adjusted(-edge, -edge, edge, edge);
}

void moveKeepingFocus(QWidget& own, QWidget& host, Stage& stage) {
    const QPointer focused = stage.window()->focusWidget();
    const bool hasFocus = focused && (focused == &own || own.isAncestorOf(focused));
    own.setParent(&host);
    if (!hasFocus) return;
    stage.afterFrame([focused] {
        if (focused && focused->isVisible()) focused->setFocus(Qt::PopupFocusReason);
    });
}

}  // namespace

Constraints Constraints::inset(double horizontal, double vertical) const {
    return {std::max(0.0, minWidth - horizontal), std::max(0.0, maxWidth - horizontal),
            std::max(0.0, minHeight - vertical), std::max(0.0, maxHeight - vertical)};
}

QSizeF Constraints::clamp(QSizeF size) const {
    return {std::max(minWidth, std::min(maxWidth, size.width())),
            std::max(minHeight, std::min(maxHeight, size.height()))};
}

// --- the tree

View keyed(quint64 id, View view) {
    view.key_ = id + 1;
    return view;
}

View keyed(const QString& id, View view) { return keyed(keyOf(id), std::move(view)); }

View lasting(const QString& id, View view) { return keyed(keyOf(id) | lastingMark, std::move(view)); }

Part::~Part() {
    closeContext();
    if (buildDue_) stage_->unmark(*this);
    closeChildren();  // before what they stand on is torn down further
}

void Part::closeChildren() {
    present_.clear();
    slots_.clear();
}

void Part::openAsRoot(Stage& stage) {
    stage_ = &stage;
    host_ = childHost_ = &stage;
}

std::unique_ptr<Part> Part::open(const View& view, Part& parent) {
    if (!view.blueprint_) return nullptr;
    if (isLasting(view.key_))
        for (auto* parts : givingWay | std::views::reverse)
            if (auto known = takeLasting(*parts, view)) {
                known->moveInto(parent);
                known->moveTo({0, 0});  // as a new one has it
                known->update(view);
                return known;
            }
    auto part = view.blueprint_->open();
    part->parent_ = &parent;
    part->stage_ = parent.stage_;
    part->depth_ = parent.depth_ + 1;
    part->host_ = part->childHost_ = parent.childHost_;
    part->scope_ = parent.scope_;
    part->attached();
    part->shown_ = view;
    return attempt([&] { part->takeBlueprint(nullptr); }) ? std::move(part) : nullptr;
}

// A part with a key of its own is something else, as another page is, and hands nothing on.
std::unique_ptr<Part> Part::takeLasting(std::vector<std::unique_ptr<Part>>& parts, const View& view) {
    for (auto& part : parts) {
        if (!part) continue;
        const bool lasts = isLasting(part->shown_.key_);
        if (lasts && part->shown_.isSameKind(view)) {
            std::erase(part->parent_->present_, part.get());
            return std::move(part);
        }
        if (part->shown_.isKeyed() && !lasts) continue;
        if (auto found = takeLasting(part->slots_, view)) return found;
    }
    return nullptr;
}

void Part::moveInto(Part& parent) {
    const bool isBuildDue = std::exchange(buildDue_, false);
    if (isBuildDue) stage_->unmark(*this);
    parent_ = &parent;
    depth_ = parent.depth_ + 1;
    if (scope_ != this) scope_ = parent.scope_;
    const QWidget* before = std::exchange(host_, parent.childHost_);
    if (childHost_ == before) childHost_ = host_;
    if (QWidget* own = widget(); own && own->parentWidget() != host_) moveKeepingFocus(*own, *host_, *stage_);
    painted_ = {};
    layoutDue_ = applyDue_ = paintDue_ = true;
    if (isBuildDue) buildLater();
    if (!inheritedTypes_.empty()) inheritedChanged();
    for (Part* child : present_) child->moveInto(*this);
}

void Part::update(const View& view) {
    attempt([&] {
        if (view.blueprint_ == shown_.blueprint_ || view.blueprint_->equals(*shown_.blueprint_)) return;
        const View previous = std::exchange(shown_, view);
        takeBlueprint(previous.blueprint_.get());
    });
}

// A view takes over the part of the one with its key or, without a key, with its position among those that have none.
void Part::show(std::span<const View> views) {
    auto old = std::exchange(slots_, {});
    givingWay.push_back(&old);
    const QScopeGuard shown{[] { givingWay.pop_back(); }};
    slots_.resize(views.size());
    const auto takeOver = [&](size_t i, size_t from) {
        if (from < old.size() && old[from] && old[from]->shown_.isSameKind(views[i])) slots_[i] = std::move(old[from]);
    };
    const auto hadKey = [&](size_t i) { return old[i] && old[i]->shown_.key_; };
    size_t next = 0;
    for (size_t i = 0; i < views.size(); ++i) {
        if (views[i].key_) continue;
        while (next < old.size() && hadKey(next)) ++next;
        takeOver(i, next++);
    }

    // Most often every child has its old position; keys are looked up from the first that has not.
    std::unordered_map<quint64, size_t> keyedIndices;
    const auto findKeyed = [&](quint64 key) {
        if (keyedIndices.empty())
            for (size_t i = 0; i < old.size(); ++i)
                if (hadKey(i)) keyedIndices.emplace(old[i]->shown_.key_, i);
        const auto known = keyedIndices.find(key);
        return known == keyedIndices.end() ? old.size() : known->second;
    };
    std::vector<Part*> present;
    present.reserve(views.size());
    for (size_t i = 0; i < views.size(); ++i) {
        if (views[i].key_) takeOver(i, i);
        if (views[i].key_ && !slots_[i]) takeOver(i, findKeyed(views[i].key_));
        if (slots_[i])
            slots_[i]->update(views[i]);
        else
            slots_[i] = open(views[i], *this);
        if (slots_[i]) present.push_back(slots_[i].get());
    }

    if (present == present_) return;
    for (const auto& gone : old)
        if (gone) gone->erase();
    present_ = std::move(present);
    layoutChanged();
}

// Has its area on the host painted over.
void Part::erase() const {
    if (host_ && !painted_.isEmpty()) host_->update(withEdge(painted_, *host_).toAlignedRect());
    if (widget()) return;
    for (const Part* child : present_) child->erase();
}

bool Part::holds(const QWidget& widget) const {
    const Part* part = partShowing(widget);
    while (part && part != this) part = part->parent_;
    return part;
}

void Part::showBuilt(const std::function<View(Context&)>& build) {
    // Values that the last build watched are let go only after this build has watched its own.
    if (std::exchange(buildDue_, false)) stage_->unmark(*this);
    ++stage_->builds_;
    Context& context = this->context();
    const auto watchedBefore = std::exchange(context.anchor_->watched, {});
    inheritedTypes_.clear();
    attempt([&] { show(build(context)); });  // or the last good build stays, with what was typed in it
}

bool Part::shows(const std::type_info& description) const { return blueprint() && blueprint()->type() == description; }

void Part::whileArranging(const std::function<void()>& showChildren) {
    layoutDue_ = true;  // keeps the change from marking everything above, which is being arranged anyway
    showChildren();
    layoutDue_ = false;
}

void Part::buildLater() { stage_->buildLater(*this); }

bool Part::isAsleep() const {
    for (const Part* part = parent_; part; part = part->parent_)
        if (part->sleeps()) return true;
    return false;
}

void Part::wakeParts() { stage_->wakeParts(); }

void Part::letSleep() {
    if (context_.anchor_ && !context_.anchor_->watched.empty()) {
        context_.anchor_->watched.clear();
        buildLater();
    }
    for (Part* child : present_) child->letSleep();
}

void Part::viewportChanged() {
    for (Part* child : present_) child->viewportChanged();
}

// --- context

Context& Part::context() {
    if (!context_.anchor_)
        context_.anchor_ = std::make_shared<Context::Anchor>(Context::Anchor{this, stage_->providers(), {}, {}});
    return context_;
}

void Part::closeContext() {
    if (!context_.anchor_) return;
    context_.anchor_->part = nullptr;
    context_.anchor_->watched.clear();
    for (const auto& call : std::list{context_.anchor_->onGone}) call();
}

bool Context::isShown() const { return anchor_ && anchor_->part; }

Part* Context::part() const { return anchor_ ? anchor_->part : nullptr; }

// What goes on after its page has gone stays its last owner's.
const Providers& Context::providers() const {
    if (isShown()) anchor_->providers.claim();
    return anchor_->providers;
}

Subscription Context::onGone(std::function<void()> call) const {
    if (!isShown()) return {};
    auto& calls = anchor_->onGone;
    return Subscription{
        [anchor = anchor_, position = calls.insert(calls.end(), std::move(call))] { anchor->onGone.erase(position); }};
}

QRectF Context::bounds() const { return isShown() ? anchor_->part->boundsInWindow() : QRectF{}; }

void Context::Anchor::watch(ProviderNode& node) {
    if (!watched.contains(&node)) watched.emplace(&node, node.listen([part = part] { part->buildLater(); }));
}

const void* inheritedValue(const Context& context, const std::type_info& type) {
    return context.isShown() ? context.part()->providedValue(type) : nullptr;
}

const void* Part::providedValue(const std::type_info& type) {
    if (!usesInherited(type)) inheritedTypes_.push_back(&type);
    for (const Part* scope = parent_ ? parent_->scope_ : nullptr; scope;
         scope = scope->parent_ ? scope->parent_->scope_ : nullptr)
        if (const void* value = scope->provides(type)) return value;
    return nullptr;
}

View Part::withValuesSeenBelow(const Part& above, View child) const {
    for (const Part* part = this; part && part != &above; part = part->parent_)
        child = part->provideAgain(std::move(child));
    return child;
}

void Part::tellInheritedChange(const std::type_info& type) {
    for (Part* child : present_) {
        if (child->provides(type)) continue;  // hands down a value of its own
        if (child->usesInherited(type)) child->inheritedChanged();
        child->tellInheritedChange(type);
    }
}

bool Part::usesInherited(const std::type_info& type) const {
    return std::ranges::any_of(inheritedTypes_, [&type](const std::type_info* used) { return *used == type; });
}

void Part::inheritedChanged() { buildLater(); }

void AnyViewState::rebuild() {
    if (isShown()) context_.part()->buildLater();
}

void AnyViewState::start(Task<void> task, QString prefix) {
    const auto keepUntilDone = [](std::shared_ptr<AnyViewState>, Task<void> task) -> Task<void> { co_await task; };
    ::start(keepUntilDone(shared_from_this(), std::move(task)), std::move(prefix));
}

void AnyViewState::afterFrame(std::function<void()> action) {
    if (!isShown()) return;
    context_.part()->stage().afterFrame([context = context_, action = std::move(action)] {
        if (context.isShown()) callSafely(action);
    });
}

// --- layout

void Part::layoutChanged() {
    for (Part* part = this; part && !part->layoutDue_; part = part->parent_) part->layoutDue_ = true;
    if (stage_) stage_->requestFrame();
}

QSizeF Part::measure(const Constraints& constraints) {
    if (!layoutDue_ && arrangedIn_ == constraints) return size_;
    if (!layoutDue_)
        for (const Trial& known : measured_)
            if (known.constraints == constraints) return known.size;
    const QSizeF size = arrangeIn(constraints);
    if (measured_.size() == 4) measured_.erase(measured_.begin());  // a window being resized asks for ever new ones
    measured_.push_back({constraints, size});
    return size;
}

QSizeF Part::fit(const Constraints& constraints) {
    if (layoutDue_ || !(arrangedIn_ == constraints)) arrangeIn(constraints);
    return size_;
}

QSizeF Part::arrangeIn(const Constraints& constraints) {
    if (std::exchange(layoutDue_, false)) measured_.clear();
    arrangedIn_ = constraints;
    applyDue_ = true;
    size_ = constraints.clamp(arrange(constraints));
    return size_;
}

std::optional<double> Part::baseline() const { return std::nullopt; }

void Part::applyLayout(QPointF at) {
    const bool isMoved = at != positionOnHost_;
    positionOnHost_ = at;
    updatePainted(std::exchange(paintDue_, false));
    if (!std::exchange(applyDue_, false) && !isMoved) return;

    QPointF origin = at;
    QWidget* own = widget();
    if (own) origin = moveWidget({at.toPoint(), QSize{int(std::ceil(size_.width())), int(std::ceil(size_.height()))}});
    for (Part* child : present_) child->applyLayout(origin + child->position_);
    layoutApplied();
    // Together with those within: one by one, each would have Qt look at all the others.
    if (own && own->isHidden() == showsWidget()) own->setVisible(showsWidget());
}

QPointF Part::moveWidget(const QRect& bounds) {
    if (widget()->geometry() != bounds) widget()->setGeometry(bounds);
    return {0, 0};
}

QRectF Part::boundsInWindow() const {
    if (!host_) return QRectF{{0, 0}, size_};
    return QRectF{host_->mapTo(stage_, positionOnHost_.toPoint()), size_};
}

// --- look

void Part::lookChanged() {
    if (layoutDue_ || applyDue_)
        paintDue_ = true;  // painted after the layout
    else
        updatePainted(true);
}

// Has the area painted over that it covers now and covered before.
void Part::updatePainted(bool isLookNew) {
    QRectF bounds;
    if (paintsItself()) {
        const double margin = paintMargin();
        bounds = boundsOnHost().adjusted(-margin, -margin, margin, margin);
    }
    if (!isLookNew && bounds == painted_) return;
    const QRectF both = painted_ | bounds;
    painted_ = bounds;
    if (!both.isEmpty()) host_->update(withEdge(both, *host_).toAlignedRect());
}

void Part::paintTree(QPainter& painter, const QRectF& exposed) const {
    if (widget()) return;  // paints itself
    if (paintsItself() && withEdge(painted_, *painter.device()).intersects(exposed)) paint(painter, boundsOnHost());
    paintChildren(painter, exposed);
}

void Part::paintChildren(QPainter& painter, const QRectF& exposed) const {
    for (const Part* child : present_) child->paintTree(painter, exposed);
}

// --- parts that are built of other views

std::optional<double> Wrapper::baseline() const { return child() ? child()->baseline() : std::nullopt; }

Flex Wrapper::flex() const { return child() ? child()->flex() : Flex{}; }

QSizeF Wrapper::arrange(const Constraints& constraints) {
    return child() ? child()->fit(constraints) : QSizeF{constraints.minWidth, constraints.minHeight};
}

namespace {

class BuiltPart final : public Wrapper {
    void takeBlueprint(const Blueprint*) override { buildAgain(); }
    void buildAgain() override {
        showBuilt([this](Context& context) { return blueprint()->build(context); });
    }
};

}  // namespace

OpenedPart openBuilt() { return std::make_unique<BuiltPart>(); }

class StatePart final : public Wrapper {
public:
    explicit StatePart(StateMaker makeState) : makeState_{makeState} {}
    ~StatePart() override {
        closeContext();
        if (state_) attempt([this] { state_->closed(); });
        closeChildren();  // they may still call the state
    }

private:
    void takeBlueprint(const Blueprint* previous) override {
        if (!previous) {
            state_ = makeState_();
            state_->context_ = context();
        }
        state_->blueprint_ = keptBlueprint();
        if (previous)
            attempt([&] { state_->updatedFrom(*previous); });
        else
            state_->opened();
        buildAgain();
    }
    void buildAgain() override {
        showBuilt([this](Context& context) { return state_->build(context); });
    }

    StateMaker makeState_;
    std::shared_ptr<AnyViewState> state_;
};

OpenedPart openStateful(StateMaker makeState) { return std::make_unique<StatePart>(makeState); }
