/*
 * Shows and edits the formats of the selection in a pane made of pages, tabs in a page and groups
 * in a tab. An update comes in through the adapter, which hands environment and object to
 * taskpaneUpdate(); the pane sorts the selected shapes into types and, when these have changed,
 * chooses its pages anew and has the factory switch on their groups. After that updateDataRequest
 * tells the contents to read their values. Edits run the other way: a content finds out which page
 * it is on, asks the pane for a target built from the stored object, and changes that within one
 * step.
 */
#include "core/app/taskpane/format_pane.h"

#include "core/app/application/application.h"
#include "core/app/speech/speech.h"
#include "core/app/style/draw_help.h"
#include "core/app/taskpane/format_boxes.h"
#include "core/app/taskpane/format_fields.h"
#include "core/app/taskpane/format_fill.h"
#include "core/app/widgets/format_controls.h"
#include "core/app/widgets/widgets.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_range.h"
#include "core/edit/selected_formats.h"
#include "core/layer/format_guard.h"
#include "core/text/text_formats.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollArea>
#include <QScrollBar>
#include <QVBoxLayout>

#include <utility>

namespace {

/// Hands what the core says about the selection to the pane.
class FormatAdapter : public KxTaskPaneApiAdapter {
public:
    using KxTaskPaneApiAdapter::KxTaskPaneApiAdapter;
    HRESULT Update() override
    {
        auto *pane = qobject_cast<KxFormattingTp *>(widget());
        // Without a pane there is nothing to bring up to date, which counts as success.
        if (!pane)
            return S_OK;
        zbase::tv_stdptr<IUnknown> object, environment;
        Get_ObjParam(object.put());
        Get_EnvParam(environment.put());
        return pane->taskpaneUpdate(environment.get(), object.get()) ? S_OK : S_FALSE;
    }
    // An Update before the widget exists finds no pane and does nothing, so it is repeated as soon
    // as there is one.
    void widgetCreated() override { Update(); }
};

/// A heading that shows and hides what stands below it.
class SpokenGroup final : public Speaking {
public:
    explicit SpokenGroup(const KxFormatGroup *group)
        : m_group(group)
    {
    }
    // A heading that can fold is announced as something to press, any other as a plain grouping.
    QAccessible::Role role() const override { return m_group->isCollapsible() ? QAccessible::PushButton : QAccessible::Grouping; }
    void tellState(QAccessible::State *state) const override
    {
        state->expandable = m_group->isCollapsible();
        state->expanded = state->expandable && m_group->isOpen();
        // Expanded and collapsed both stay false for a group that can't fold; otherwise exactly
        // one of them is true.
        state->collapsed = state->expandable && !state->expanded;
    }
    int partCount() const override { return 0; }
    SpokenPart part(int) const override { return {}; }
    int currentPart() const override { return -1; }

private:
    const KxFormatGroup *const m_group;
};

// What counts is the initialiser, which ties SpokenGroup to KxFormatGroup while the statics are
// set up.
const bool speaks = speech::add<KxFormatGroup, SpokenGroup>();

QIcon tabIcon(const char *name, KxFormatProperty::FCS_Control_State state)
{
    // Every state but Normal takes the second picture: "size_prop" becomes "size_prop_p".
    const QString selected = state == KxFormatProperty::Normal ? QString() : QStringLiteral("_p");
    return KApplication::loadIcon(QLatin1String(name) + selected);
}

}

KxTpFormatCommand::KxTpFormatCommand(QObject *host, QObject *parent)
    : KxTaskPaneCommand(host, parent)
{
    setTaskpaneType(0x6013);
}

KxTaskPaneApiAdapter *KxTpFormatCommand::requestApiAdapter(KxTaskPaneContainer *container, IKTaskPane *pane)
{
    return new FormatAdapter(this, container, pane);
}

// --- Groups

KxFormatGroup *KxFormatGroup::create(uint64_t bit, const QString &title, KxFormatGroupContent *content,
    KxFormattingTp *pane, KxGalleryFormatCombobox *box, bool collapsible)
{
    // Without content there is nothing to fold, so collapsible is dropped whatever the caller
    // asked for.
    auto *group = new KxFormatGroup(bit, title, content, box, collapsible && content);
    // The signal reaches closed groups too, so a content has to bear onUpdateDataRequest() before
    // its initUi() has run.
    if (content && pane)
        QObject::connect(pane, &KxFormattingTp::updateDataRequest, content, &KxFormatGroupContent::onUpdateDataRequest);
    return group;
}

KxFormatGroup::KxFormatGroup(
    uint64_t bit, const QString &title, KxFormatGroupContent *content, KxGalleryFormatCombobox *box, bool collapsible)
    : m_bit(bit)
    , m_title(title)
    , m_content(content)
    , m_collapsible(collapsible)
{
    setFocusPolicy(collapsible ? Qt::StrongFocus : Qt::NoFocus); // Tab leads on from where people clicked
    setAttribute(Qt::WA_Hover);
    setAccessibleName(title);
    auto *column = new QVBoxLayout(this);
    // The strip of px(1) at the bottom is kept free for the dividing line that paintEvent() draws.
    column->setContentsMargins(0, 0, 0, px(1));
    column->setSpacing(0);
    auto *heading = new QHBoxLayout;
    heading->setContentsMargins(0, 0, px(4), 0);
    // The title is painted, not a label, and the layout knows nothing of it; this spacing keeps
    // the box off its place.
    heading->addSpacing(px(150));
    heading->addStretch();
    if (box) {
        box->setFixedSize(box->sizeHint());
        box->setAccessibleName(title);
        heading->addWidget(box);
    }
    // Has no width and holds the heading at px(32) with or without a box. headingHeight() must
    // give the same number, since clicks and painting go by it.
    auto *strut = new QWidget(this);
    strut->setFixedSize(0, px(32));
    heading->addWidget(strut);
    column->addLayout(heading);
    if (content) {
        content->setParent(this);
        // Stays hidden until setGroupState() opens it, so that the controls of a group that nobody
        // opens needn't be built.
        content->setVisible(false);
        column->addWidget(content);
    }
}

int KxFormatGroup::headingHeight() const
{
    return px(32);
}

void KxFormatGroup::setGroupState(int state)
{
    // Any value other than Open counts as Closed.
    m_state = state == Open ? Open : Closed;
    if (m_content) {
        // The controls are made before the content is shown. This runs at each opening, and
        // showEvent() calls initUi() as well, so initUi() has to bear being repeated.
        if (m_state == Open)
            m_content->initUi();
        m_content->setVisible(m_state == Open);
    }
    update();
}

void KxFormatGroup::mousePressEvent(QMouseEvent *event)
{
    // Only marks a left press within the heading; the group folds on release. With a heading of 32
    // pixels, y = 31 still counts and 32 doesn't.
    m_isPressed = event->button() == Qt::LeftButton && event->y() < headingHeight();
    QWidget::mousePressEvent(event);
}

void KxFormatGroup::mouseReleaseEvent(QMouseEvent *event)
{
    // Dragging off the heading before letting go changes nothing. The exchange clears the mark
    // whether or not the release fits.
    if (m_collapsible && std::exchange(m_isPressed, false) && event->y() >= 0 && event->y() < headingHeight())
        setGroupState(m_state == Open ? Closed : Open);
}

void KxFormatGroup::keyPressEvent(QKeyEvent *event)
{
    // Fields inside let keys through that they have used.
    if (!hasFocus())
        return QWidget::keyPressEvent(event);
    switch (event->key()) {
    // Space and Enter toggle, while the arrows, plus and minus name a state, so holding one of
    // those down does no more than pressing it once.
    case Qt::Key_Space:
    case Qt::Key_Return:
    case Qt::Key_Enter: return setGroupState(m_state == Open ? Closed : Open);
    case Qt::Key_Left:
    case Qt::Key_Minus: return setGroupState(Closed);
    case Qt::Key_Right:
    case Qt::Key_Plus: return setGroupState(Open);
    default: QWidget::keyPressEvent(event);
    }
}

void KxFormatGroup::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    const QRect heading(0, 0, width(), headingHeight());
    if (m_collapsible) {
        // A small triangle: right when closed, down when open.
        painter.setRenderHint(QPainter::Antialiasing);
        // QRect::center() is a whole pixel, 15 for a height of 32; the added half moves the point
        // to the middle of that pixel, 15.5.
        const QPointF centre(px(8), heading.center().y() + 0.5);
        const double r = px(3.5);
        painter.setPen(QPen(isEnabled() ? c.secondary : c.disabled, KQIVStyle::dpiScaled(1.3), Qt::SolidLine,
            Qt::RoundCap, Qt::RoundJoin));
        // Two strokes through three points. With r = 3.5 the open arrow is 7 wide and 3.5 high,
        // and the closed one is the same shape on its side.
        const QPolygonF arrow = m_state == Open ? QPolygonF(QVector<QPointF> { centre + QPointF(-r, -r / 2),
                                    centre + QPointF(0, r / 2), centre + QPointF(r, -r / 2) })
                                                : QPolygonF(QVector<QPointF> { centre + QPointF(-r / 2, -r),
                                                    centre + QPointF(r / 2, 0), centre + QPointF(-r / 2, r) });
        painter.drawPolyline(arrow);
        painter.setRenderHint(QPainter::Antialiasing, false);
    }
    QFont bold = font();
    bold.setBold(true);
    painter.setFont(bold);
    painter.setPen(isEnabled() ? c.text : c.disabled);
    // The title starts at px(18) even when no arrow is drawn, so all headings line up.
    painter.drawText(heading.adjusted(px(18), 0, 0, 0), Qt::AlignVCenter, m_title);
    if (hasFocus())
        KDrawHelpFunc::drawFocusRect(&painter, heading.adjusted(1, 2, -1, -2));
    painter.fillRect(QRect(0, height() - 1, width(), 1), c.line);
}

KxFormatGroupContent::KxFormatGroupContent(KxFormattingTp *pane, QWidget *parent)
    : QWidget(parent)
    , m_pane(pane)
{
}

KxFormatGroupContent::~KxFormatGroupContent() = default;

FormatOptionType KxFormatGroupContent::optionPaneType() const
{
    // The page is looked up through the parents, as a content may be made before it is put into a
    // tab. Until the chain reaches one the answer is FormatOptionNone, which the pane's target()
    // treats like a page for shapes.
    for (const QWidget *parent = parentWidget(); parent; parent = parent->parentWidget()) {
        if (const auto *property = qobject_cast<const KxFormatProperty *>(parent))
            return property->optionPaneType();
    }
    return FormatOptionNone;
}

FormatTargetPtr KxFormatGroupContent::target(bool forChange) const
{
    return m_pane ? m_pane->target(optionPaneType(), forChange) : nullptr;
}

bool KxFormatGroupContent::hasTarget() const
{
    const FormatTargetPtr items = target();
    // The callback looks at nothing; what read() returns decides.
    return items && items->read(FormatReach::Members, [](FormatItem &) { return false; });
}

void KxFormatGroupContent::change(const QString &step, FormatReach reach, const std::function<void(FormatItem &)> &edit)
{
    // The target is fetched inside the step, so that anything altered while preparing it for a
    // change is undone together with the edit. Without a target nothing is edited.
    changeInStep(KxApplication::coreApplication(), step, [&] {
        const FormatTargetPtr items = target(true);
        if (items)
            changeAll(*items, reach, edit);
    });
}

void KxFormatGroupContent::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    // The controls have to exist before they are enabled and filled. As the values are read at
    // each showing, a content may ignore requests while it is hidden.
    initUi();
    setEnabled(isGroupContentEnabled());
    onUpdateDataRequest();
}

// --- Tabs

KxFormatProperty::KxFormatProperty(QWidget *parent)
    : QWidget(parent)
    , m_layout(new QVBoxLayout(this))
{
    m_layout->setContentsMargins(0, 0, 0, 0);
    m_layout->setSpacing(0);
    // This stretch stays the last item and pushes the groups to the top; addGroup() and useGroup()
    // count on it being there.
    m_layout->addStretch();
}

void KxFormatProperty::addGroup(QWidget *group)
{
    // Inserts just before the stretch: into an empty tab (count 1) at 0, after two groups (count
    // 3) at 2.
    m_layout->insertWidget(m_layout->count() - 1, group);
    if (const auto *own = qobject_cast<KxFormatGroup *>(group))
        m_added |= std::bitset<64>(own->bit());
}

void KxFormatProperty::refreshGroupStateMask()
{
    for (KxFormatGroup *group : findChildren<KxFormatGroup *>()) {
        const std::bitset<64> bit(group->bit());
        group->setVisible((m_visible & bit).any());
        group->setEnabled((m_enabled & bit).any());
        // Whole masks are compared, so this holds for a lone group only: with 0b0110 visible
        // nothing opens, with 0b0010 the group of that bit does. It happens at each refresh, even
        // if the group had been closed by hand.
        if (m_visible == bit)
            group->setGroupState(KxFormatGroup::Open); // there is nothing else to see
    }
}

void KxFormatProperty::useGroup(KxFormattingTp *pane, uint64_t bit, const char *title, const GUID &id, const char *name,
    const std::function<KxGalleryFormatCombobox *(KxFormatGroupContent *)> &box)
{
    // The group is made at the first call for its bit; later calls skip this and just set the
    // masks below.
    if ((m_added & std::bitset<64>(bit)).none()) {
        // Must start as null, because QueryContent() takes a pointer that is already set for a
        // finished answer.
        KxFormatGroupContent *content = nullptr;
        // Leaves before the masks are touched: the group is simply absent, and the next call tries
        // again.
        if (FAILED(pane->QueryContent(id, type(), &content)) || !content)
            return;
        KxFormatGroup *group =
            KxFormatGroup::create(bit, KxFormatProperty::tr(title), content, pane, box ? box(content) : nullptr);
        group->setProperty("qtspyName", QLatin1String(name));
        addGroup(group->detach());
        // The first group of a tab starts open, so that the tab doesn't greet people with headings
        // alone.
        if (m_layout->count() == 2) // with the stretch
            group->setGroupState(KxFormatGroup::Open);
    }
    // Bits are only ever added here. _updateUi() empties both masks before it asks the factory,
    // which hides the groups that aren't asked for again without deleting them.
    m_enabled |= std::bitset<64>(bit);
    m_visible |= std::bitset<64>(bit);
}

void KxFormatProperty::addFillLine(KxFormattingTp *pane)
{
    addFill(pane);
    addLine(pane);
}

void KxFormatProperty::addFill(KxFormattingTp *pane)
{
    // The title is fixed when the group is made, so the type of the page has to be set on the tab
    // before this.
    useGroup(pane, GroupContentType::Fill, isTextPage() ? QT_TR_NOOP("TEXT FILL") : QT_TR_NOOP("FILL"),
        FormatContent::Fill, "KxFormatGroup_Fill",
        [this](KxFormatGroupContent *content) { return new KxPrstFillCombobox(content, this); });
}

void KxFormatProperty::addLine(KxFormattingTp *pane)
{
    useGroup(pane, GroupContentType::Line, isTextPage() ? QT_TR_NOOP("TEXT OUTLINE") : QT_TR_NOOP("LINE"),
        FormatContent::Line, "KxFormatGroup_Line");
}

void KxFormatProperty::addEffects(KxFormattingTp *pane)
{
    // The order of these calls is the order on the tab, since addGroup() puts a new group after
    // the others.
    addShadow(pane);
    addReflection(pane);
    addGlow(pane);
    addSoftEdges(pane);
}

void KxFormatProperty::addShadow(KxFormattingTp *pane)
{
    useGroup(pane, GroupContentType::Shadow, QT_TR_NOOP("SHADOW"), FormatContent::Shadow, "KxFormatGroup_SHADOW",
        [this](KxFormatGroupContent *content) { return new KxShadowCombobox(isTextPage(), content, this); });
}

void KxFormatProperty::addReflection(KxFormattingTp *pane)
{
    if (m_option == FormatOptionChart)
        return; // parts of charts have none
    useGroup(pane, GroupContentType::Reflection, QT_TR_NOOP("REFLECTION"), FormatContent::Reflection,
        "KxFormatGroup_REFLECTION",
        [this](KxFormatGroupContent *content) { return new KxReflectionCombobox(isTextPage(), content, this); });
}

void KxFormatProperty::addGlow(KxFormattingTp *pane)
{
    useGroup(pane, GroupContentType::Glow, QT_TR_NOOP("GLOW"), FormatContent::Glow, "KxFormatGroup_GLOW",
        [this](KxFormatGroupContent *content) { return new KxGlowCombobox(isTextPage(), content, this); });
}

void KxFormatProperty::addSoftEdges(KxFormattingTp *pane)
{
    // Past this point the page is not one for text, hence the fixed false for the box below.
    if (isTextPage())
        return;
    useGroup(pane, GroupContentType::SoftEdges, QT_TR_NOOP("SOFT EDGES"), FormatContent::SoftEdges,
        "KxFormatGroup_SOFTEDGES",
        [this](KxFormatGroupContent *content) { return new KxSoftEdgesCombobox(false, content, this); });
}

void KxFormatProperty::add3D(KxFormattingTp *pane)
{
    useGroup(
        pane, GroupContentType::Format3D, QT_TR_NOOP("3-D FORMAT"), FormatContent::Format3D, "KxFormatGroup_3DFORMAT");
    useGroup(pane, GroupContentType::Rotation3D, QT_TR_NOOP("3-D ROTATION"), FormatContent::Rotation3D,
        "KxFormatGroup_3DROTATION");
}

void KxFormatProperty::addTextTransform(KxFormattingTp *pane)
{
    if (!isTextPage() || (m_added & std::bitset<64>(GroupContentType::TextTransform)).any())
        return;
    // Stays hidden and serves the box as its way to the pane. Its parent is the tab, so that
    // optionPaneType() finds the page by walking up. The group gets no content of its own and
    // doesn't fold.
    auto *context = new KxFormatGroupContent(pane, this);
    context->hide();
    KxFormatGroup *group = KxFormatGroup::create(GroupContentType::TextTransform, KxFormatProperty::tr("Transform"),
        nullptr, pane, new KxTextTransformCombobox(context), false);
    group->setProperty("qtspyName", QStringLiteral("KxFormatGroup_TRANSFORM"));
    addGroup(group->detach());
    m_enabled |= std::bitset<64>(GroupContentType::TextTransform);
    m_visible |= std::bitset<64>(GroupContentType::TextTransform);
}

void KxFormatProperty::addSize(KxFormattingTp *pane)
{
    useGroup(pane, GroupContentType::Size, QT_TR_NOOP("SIZE"), FormatContent::Size, "KxFormatGroup_SIZE");
}

void KxFormatProperty::addSizeProperties(KxFormattingTp *pane)
{
    addSize(pane);
    addTextBox(pane);
    addAltText(pane);
}

void KxFormatProperty::addTextBox(KxFormattingTp *pane)
{
    useGroup(pane, GroupContentType::TextBox, QT_TR_NOOP("TEXT BOX"), FormatContent::TextBox, "KxFormatGroup_TEXTBOX");
}

void KxFormatProperty::addAltText(KxFormattingTp *pane)
{
    useGroup(pane, GroupContentType::AltText, QT_TR_NOOP("ALT TEXT"), FormatContent::AltText, "KxFormatGroup_ALTTEXT");
}

void KxFormatProperty::addPicEffects(KxFormattingTp *pane)
{
    // No boxes in these headings: corrections and crop are set in the fields below them.
    useGroup(pane, GroupContentType::PictureCorrections, QT_TR_NOOP("Picture Corrections"),
        FormatContent::PictureCorrections, "KxFormatGroup_CORRECTIONS");
    useGroup(pane, GroupContentType::Crop, QT_TR_NOOP("Crop"), FormatContent::Crop, "KxFormatGroup_CROP");
}

QIcon KxFormatProperty_FillAndLine::icon(FCS_Control_State state) const
{
    return tabIcon(isTextPage() ? "text_fill_line" : "shape_fill_line", state);
}

QIcon KxFormatProperty_Effects::icon(FCS_Control_State state) const
{
    return tabIcon(isTextPage() ? "text_effect" : "shape_effect", state);
}

QIcon KxFormatProperty_SizePro::icon(FCS_Control_State state) const
{
    return tabIcon("size_prop", state);
}

QIcon KxFormatProperty_Picture::icon(FCS_Control_State state) const
{
    return tabIcon("picture_prop", state);
}

QIcon KxFormatProperty_TextBox::icon(FCS_Control_State state) const
{
    return tabIcon("textbox_prop", state);
}

QIcon KxFormatProperty_Chart::icon(FCS_Control_State state) const
{
    return tabIcon("chart_prop", state);
}

// --- Pages

KxFormatOption::KxFormatOption(QWidget *pane)
    : QWidget(pane)
    , m_tabs(new KFormatTabBar(KFormatTabBar::Icons, this))
    , m_title(new QLabel(this))
    , m_stack(new KFitStackedWidget(this))
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(px(4));
    m_tabs->insertToLayout(column);
    column->addWidget(m_title);
    column->addWidget(m_stack);
    column->addStretch();
    m_title->setVisible(false);
    // One index serves both bar and stack, as addProperty() appends to the two together.
    // updateTabs() then swaps the icons of the tab that was left and the one that was chosen.
    connect(m_tabs, &KFormatTabBar::currentChanged, this, [this](int index) {
        m_stack->setCurrentIndex(index);
        updateTabs();
    });
}

KxFormatProperty *KxFormatOption::createProperty(FormatPropertyType type)
{
    KxFormatProperty *property = nullptr;
    switch (type) {
    case FormatPropertyFillLine: property = new KxFormatProperty_FillAndLine(this); break;
    case FormatPropertyEffects: property = new KxFormatProperty_Effects(this); break;
    case FormatPropertySize: property = new KxFormatProperty_SizePro(this); break;
    case FormatPropertyPicture: property = new KxFormatProperty_Picture(this); break;
    case FormatPropertyTextBox: property = new KxFormatProperty_TextBox(this); break;
    case FormatPropertyChart: property = new KxFormatProperty_Chart(this); break;
    // There is no tab class for the background, so null is the regular answer; addProperty()
    // passes over it.
    case FormatPropertyBackground: return nullptr;
    }
    // The type is set before any group is added, because titles, boxes and even the choice of
    // groups depend on it.
    if (property)
        property->setOptionPaneType(this->type());
    return property;
}

KxFormatProperty *KxFormatOption::getProperty(FormatPropertyType type)
{
    // Asks contains() rather than testing the value, so a null from createProperty() is remembered
    // too and not tried again.
    if (!m_properties.contains(type))
        m_properties.insert(type, createProperty(type));
    return m_properties.value(type);
}

void KxFormatOption::addProperty(KxFormatProperty *property)
{
    // A tab is added once. List, stack and bar grow in step below, so that one index means the
    // same tab in all three.
    if (!property || m_shown.contains(property))
        return;
    m_shown.append(property);
    m_stack->addWidget(property);
    m_tabs->addItem(property->icon(KxFormatProperty::Normal), property->text());
    // With a single tab there is nothing to choose and the bar is hidden.
    m_tabs->setVisible(m_shown.size() > 1);
}

void KxFormatOption::showProperty(FormatPropertyType type)
{
    if (KxFormatProperty *property = m_properties.value(type))
        m_tabs->setSelectedItem(m_shown.indexOf(property));
}

void KxFormatOption::updateTabs()
{
    for (int i = 0; i < m_shown.size(); ++i) {
        // A tab goes by its mask of visible groups and disappears when that is empty. The masks
        // must therefore be complete before this is called.
        m_tabs->setItemVisible(i, m_shown[i]->getGroupVisibleMask().any());
        m_tabs->setItemIcon(
            i, m_shown[i]->icon(i == m_tabs->selectedItem() ? KxFormatProperty::Selected : KxFormatProperty::Normal));
        m_shown[i]->refreshGroupStateMask();
    }
}

// --- The pane

void IFormatFactory::addGroups(KxFormattingTp *pane, KxFormatProperty *property)
{
    // Only switches groups on; emptying the masks beforehand is up to the caller, as _updateUi()
    // does. The chart tab gets no groups from here.
    switch (property->type()) {
    case FormatPropertyFillLine: return property->addFillLine(pane);
    case FormatPropertyEffects:
        property->addEffects(pane);
        property->add3D(pane);
        return property->addTextTransform(pane);
    case FormatPropertySize: return property->addSizeProperties(pane);
    case FormatPropertyPicture: return property->addPicEffects(pane);
    case FormatPropertyTextBox: return property->addTextboxProperties(pane);
    case FormatPropertyBackground: return property->addFill(pane);
    case FormatPropertyChart: return;
    }
}

namespace {

/// As wide as its groups need beside the scroll bar, whichever are open. It never shrinks, or the page beside it would jump with each selection.
class GroupArea : public QScrollArea {
public:
    using QScrollArea::QScrollArea;

protected:
    // QScrollArea already watches the widget set on it, so no filter has to be installed. A layout
    // request tells that the groups have changed their needs. From a minimum of 272, groups of 290
    // and a bar of 17 raise it to 307, and when they later need just 250 it stays at 307.
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        const bool isDone = QScrollArea::eventFilter(watched, event);
        if (watched == widget() && event->type() == QEvent::LayoutRequest)
            setMinimumWidth(qMax(qMax(minimumWidth(), px(272)), widget()->minimumSizeHint().width() + verticalScrollBar()->sizeHint().width()));
        return isDone;
    }
};

}

KxFormattingTp::KxFormattingTp(KxTpFormatCommand *command, QWidget *parent, IFormatFactory *factory)
    : QWidget(parent)
    , m_command(command)
    , m_factory(factory)
    , m_tabs(new KFormatTabBar(KFormatTabBar::Texts, this))
    , m_pages(new KFitStackedWidget)
    , m_area(new GroupArea(this))
    , m_buttons(new QHBoxLayout)
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(px(12), px(4), 0, 0);
    column->setSpacing(px(6));
    column->addWidget(m_tabs);
    m_area->setFrameShape(QFrame::NoFrame);
    m_area->setWidgetResizable(true);
    // The area grows in width instead of scrolling sideways.
    m_area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_area->setFocusPolicy(Qt::NoFocus);
    m_pages->setContentsMargins(0, 0, px(8), 0);
    // m_pages was made without a parent; the scroll area becomes its owner here.
    m_area->setWidget(m_pages);
    m_area->setMinimumWidth(px(272));
    column->addWidget(m_area, 1);
    column->addLayout(m_buttons);
    // Bar and stack share the index, since _addOption() appends to both. The contents are then
    // asked to read again for the page now in front.
    connect(m_tabs, &KFormatTabBar::currentChanged, this, [this](int index) {
        m_pages->setCurrentIndex(index);
        Q_EMIT updateDataRequest();
    });
}

KxFormattingTp::~KxFormattingTp() = default;

KxFormatOption *KxFormattingTp::_getOption(FormatOptionType type)
{
    // A page is made once per type and kept, whether or not it is among m_options at the moment; a
    // null is kept as well.
    if (!m_made.contains(type))
        m_made.insert(type, _createOption(type));
    return m_made.value(type);
}

void KxFormattingTp::_addOption(KxFormatOption *option)
{
    // Null and pages that are already there are passed over. The order of m_options has to match
    // stack and bar, as _updateUi() uses its index for the bar.
    if (!option || m_options.contains(option))
        return;
    m_options.append(option);
    m_pages->addWidget(option);
    m_tabs->addItem(QIcon(), option->text());
}

void KxFormattingTp::setActiveOption(int index)
{
    m_tabs->setSelectedItem(index);
}

bool KxFormattingTp::taskpaneUpdate(IUnknown *environment, IUnknown *object)
{
    // Stored first, because gathering the types and building targets both start from m_object.
    m_environment = environment;
    m_object = object;
    // Takes back what disable() did.
    setEnabled(true);
    if (_refreshFormatTypes())
        _updateUi();
    // Sent even when the types are the same: going from one rectangle to another keeps the pages
    // but needs new values.
    Q_EMIT updateDataRequest();
    return true;
}

static QList<drawing::AbstractShape *> shapesOf(IUnknown *object)
{
    QList<drawing::AbstractShape *> shapes;
    // Groups stay whole here, which is what lets _gatherFormatTypes() see them as groups. An
    // object that is no shape range gives an empty list.
    if (const auto range = zbase::queryInterface<IKShapeRange>(object))
        _gatherShapes(range.get(), GatherAsSelected, shapes);
    return shapes;
}

FormatTargetPtr KxFormattingTp::target(FormatOptionType option, bool forChange)
{
    const auto range = zbase::queryInterface<IKShapeRange>(m_object.get());
    if (!range)
        return nullptr;
    // Pages for text work on the texts in the shapes, the others on the range itself. forChange
    // matters to the texts alone.
    if (option != FormatOptionText && option != FormatOptionChartText)
        return formatTargetOf(range.get(), FormatsFor::User);
    return formatTargetOf(textsIn(shapesOf(m_object.get()), forChange));
}

FormatTypes KxFormattingTp::_gatherFormatTypes()
{
    const QList<drawing::AbstractShape *> shapes = shapesOf(m_object.get());
    FormatTypes types;
    bool text = false;
    for (const drawing::AbstractShape *shape : shapes) {
        // The first match wins, so a shape adds exactly one type, and a mixed selection adds
        // several: a rectangle and a picture give FormatShape and FormatPicture.
        types |= shape->isGroupShape() ? FormatGroup
            : shape->hasTable()        ? FormatTable
            : shape->hasChart()        ? FormatChart
            : shape->isPicture()       ? FormatPicture
            : shape->isConnector()     ? FormatLine
                                       : FormatShape;
        text |= !shape->isConnector() && !shape->isPicture() && !shape->hasGraphicData();
    }
    // Set when there are plain shapes alone and each of them carries graphic data. One shape that
    // can hold text is enough to prevent it.
    if (types == FormatTypes(FormatShape) && !text)
        types |= FormatNoText;
    // Nothing selected means that the slide's background is formatted.
    return shapes.isEmpty() ? FormatTypes(FormatBackground) : types;
}

bool KxFormattingTp::_refreshFormatTypes()
{
    const FormatTypes types = _gatherFormatTypes();
    // The second test lets the first call through even if the types happen to equal the initial
    // value of m_types.
    if (types == m_types && !m_options.isEmpty())
        return false;
    // fits() reads m_types right after this, so formatTypeChanged() has to leave it up to date.
    formatTypeChanged(types);
    return true;
}

bool KxFormattingTp::fits(const KxFormatOption *option) const
{
    // A chart anywhere in the selection decides: with a chart and a rectangle selected the chart
    // page shows, while those for shapes and text don't.
    const bool background = m_types & FormatBackground, chart = m_types & FormatChart;
    switch (option->type()) {
    case FormatOptionBackground: return background;
    case FormatOptionChart:
        return chart;
    // Of the selected part: columns have no words.
    case FormatOptionChartText:
        // This merely asks whether there is a text, so forChange is false; the cast is needed
        // because target() isn't const.
        return chart && const_cast<KxFormattingTp *>(this)->target(FormatOptionChartText, false);
    case FormatOptionShape: return !background && !chart;
    // Something among the selection can hold text.
    case FormatOptionText:
        // Pictures or lines alone don't bring up the text page, but a picture together with a
        // shape does.
        return !background && !chart && m_types & (FormatTypes(FormatShape) | FormatGroup | FormatTable)
            && !(m_types & FormatNoText);
    case FormatOptionNone: break;
    }
    return false;
}

bool KxFormattingTp::_updateUi()
{
    int shown = 0;
    for (int i = 0; i < m_options.size(); ++i) {
        KxFormatOption *option = m_options[i];
        const bool fitting = fits(option);
        if (fitting) {
            ++shown;
            for (KxFormatProperty *property : option->properties()) {
                // useGroup() can only add bits, so without this the groups of the previous
                // selection would remain.
                property->setGroupEnabledMask({});
                property->setGroupVisibleMask({});
                if (m_factory)
                    m_factory->addGroups(this, property);
            }
            // Has to follow the factory, since it turns the finished masks into visible tabs and
            // groups.
            option->updateTabs();
        }
        m_tabs->setItemVisible(i, fitting);
    }
    m_tabs->setVisible(shown > 1); // a lone choice is none
    // If no page fits, the empty stack is hidden as well.
    m_pages->setVisible(shown > 0);
    return shown > 0;
}

void KxFormattingTp::_setButtonsVisible(bool visible)
{
    for (int i = 0; i < m_buttons->count(); ++i) {
        // Spacers and nested layouts have no widget and are passed over.
        if (QWidget *widget = m_buttons->itemAt(i)->widget())
            widget->setVisible(visible);
    }
}

void KxFormattingTp::clear()
{
    // Targets and types are worked out from this object, so it is let go of here until the next
    // taskpaneUpdate() stores another.
    m_object.reset();
    m_environment.reset();
}

void KxFormattingTp::disable()
{
    // The contents are told while m_object is still set, so that one with something left to finish
    // can still get its target.
    for (KxFormatGroupContent *content : findChildren<KxFormatGroupContent *>())
        content->onTaskPaneDisable();
    clear();
    setEnabled(false);
}

HRESULT KxFormattingTp::QueryContent(const GUID &id, FormatPropertyType, KxFormatGroupContent **out)
{
    if (!out)
        return E_POINTER;
    // A pointer that is already set counts as answered and is left alone, so callers must pass it
    // in as null to get a new content.
    if (*out)
        return S_OK;
    *out = id == FormatContent::Fill ? new KxFormatGroupContent_Fill(this) : createFormatFields(this, id);
    // An id that createFormatFields() has nothing for ends as a failure, on which useGroup()
    // leaves the group out.
    return *out ? S_OK : E_NOINTERFACE;
}
