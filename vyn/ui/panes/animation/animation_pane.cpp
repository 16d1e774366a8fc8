/*
 * Builds the pane that lists the animation effects of a slide and lets people choose, change,
 * order and play them. The controls call functions of the namespace animations and then
 * refreshFromModel, which reads slide, selection and playback again and updates what differs from
 * the pane. The same refresh runs on idle events while the pane is visible, so changes made
 * elsewhere arrive too. The marks on the slide take their state from the one KEzuDocService, which
 * panes of different windows share. While a preview plays, a timer moves the position in the list
 * and notices the end.
 */
#include "vyn/ui/panes/animation/animation_pane.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/commands.h"
#include "core/app/gallery/colors.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/show_menu.h"
#include "core/app/style/style.h"
#include "core/app/widgets/widgets.h"
#include "core/app/window/keys.h"
#include "core/app/window/main_window.h"
#include "core/base/file_units.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/runtime/log.h"
#include "vyn/animation/model/target_names.h"
#include "vyn/animation/presets/text_units.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/animation/effect_marks.h"
#include "vyn/ui/dialogs/animation/effect_options_dialog.h"
#include "vyn/ui/panes/animation/effect_list.h"
#include "vyn/ui/panes/animation/effect_property.h"
#include "vyn/ui/panes/animation/effect_signs.h"
#include "vyn/ui/panes/animation/time_ruler.h"
#include "vyn/ui/ribbon/transitions/transition_preview.h"
#include "vyn/ui/usage/animation_usage.h"

#include <QActionGroup>
#include <QApplication>
#include <QFormLayout>
#include <QKeyEvent>
#include <QMenu>
#include <QScrollArea>
#include <QWheelEvent>

namespace {


struct Speed {
    const char *name;
    double seconds;
};
// The macro only marks the names for translation, and updateSpeedControl translates them. The
// order is that of the items in the box, from slow to fast.
constexpr Speed speeds[] = { { QT_TRANSLATE_NOOP("KxVynCustomAnimationTp", "Extremely Slow"), 20 },
    { QT_TRANSLATE_NOOP("KxVynCustomAnimationTp", "Very Slow"), 5 }, { QT_TRANSLATE_NOOP("KxVynCustomAnimationTp", "Slow"), 3 },
    { QT_TRANSLATE_NOOP("KxVynCustomAnimationTp", "Medium"), 2 }, { QT_TRANSLATE_NOOP("KxVynCustomAnimationTp", "Fast"), 1 },
    { QT_TRANSLATE_NOOP("KxVynCustomAnimationTp", "Very Fast"), 0.5 } };

// May be empty, when there is no core application or it lacks the service, so callers test the
// result.
zbase::tv_stdptr<IKSettings> settings()
{
    zbase::tv_stdptr<IKSettings> found;
    if (IKApplication *application = KxApplication::coreApplication())
        application->queryService(iidOf<IKSettings>(), found.putVoid());
    return found;
}

KGalleryCommand *galleryOf(const char *name, KxMainWindow *window, QObject *parent)
{
    // Null for an unknown name and for a command of another class, so m_effects and m_property are
    // tested wherever they are used.
    return qobject_cast<KGalleryCommand *>(KCommandFactory::createCommand(QString::fromLatin1(name), window, parent));
}

const KCommandRegistration<KxTpVynCustomAnimationCommand, KxMainWindow> paneCommand(u"KxTpVynCustomAnimationCommand");

}

// A combo box used as a display: it holds one item with the present value, and opening it calls
// m_open instead of dropping a list.
class KxVynEffectPropertyComboBox : public KComboBox {
public:
    KxVynEffectPropertyComboBox(std::function<void()> open, QWidget *parent)
        : KComboBox(parent)
        , m_open(std::move(open))
    {
    }
    void showPopup() override { m_open(); }
    void show(const EffectPropertyValue &property)
    {
        // Starts from the plain font of the application each time, or bold from the last value
        // would stay on the next.
        QFont look = QApplication::font(this);
        look.setBold(property.style.isBold);
        look.setItalic(property.style.isItalic);
        look.setUnderline(property.style.isUnderlined);
        setFont(look);
        const QColor color = property.color.isEmpty() ? QColor() : KThemeColorItem(property.color).toQColor();
        // The refresh comes here often, so equal content isn't filled in again. The font isn't
        // compared, as it has been set above.
        if (count() == 1 && itemText(0) == property.text && m_color == color)
            return;
        m_color = color;
        clear();
        addItem(property.text);
        if (!color.isValid())
            return;
        QPixmap swatch(iconSize());
        swatch.fill(color);
        setItemIcon(0, swatch);
    }

protected:
    // An ignored wheel goes on to the scroll area, so turning it over the box scrolls the pane.
    void wheelEvent(QWheelEvent *event) override { event->ignore(); }

private:
    const std::function<void()> m_open;
    QColor m_color;
};

QWidget *KxTpVynCustomAnimationCommand::createExtendedWidget(QWidget *parent)
{
    auto *area = new QScrollArea(parent);
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setWidgetResizable(true);
    area->setWidget(new KxVynCustomAnimationTp(mainWindow(), area));
    // QScrollArea::setWidget switches this on, so it can only be switched off afterwards.
    area->widget()->setAutoFillBackground(false);
    area->viewport()->setAutoFillBackground(false);
    return area;
}

void KxTpVynCustomAnimationCommand::update()
{
    KxTaskPaneCommand::update();
    // Only takes away: with a slide, the decision of the base class stands.
    if (!animations::slide())
        setEnabled(false);
}

KxVynCustomAnimationTp::KxVynCustomAnimationTp(KxMainWindow *window, QWidget *parent)
    : QWidget(parent)
    , m_window(window)
    , m_effects(galleryOf("KxVynAnimaCommand", window, this))
    , m_property(galleryOf("KxVynAnimationPropertyCommand", window, this))
{
    setObjectName(QStringLiteral("TpVynCustomAnimation"));
    setWindowTitle(tr("Custom Animation"));
    // More than one effect for a shape: who wants another one instead changes it.
    if (m_effects)
        m_effects->setProperty("keepsOthers", true);
    build();
    connectControls();
    // Each main window may have a pane. People see the mark in the one in front.
    KEzuDocService::get().openMenu = [](const QPoint &at) {
        // The lambda captures no pane and looks for one at each call, so it still works after this
        // pane is deleted. A height of 1 tells openMenu that it has a point and not a row to open
        // beside.
        const KxMainWindow *front = KxApplication::currentMainWindow();
        if (auto *pane = front ? front->findChild<KxVynCustomAnimationTp *>() : nullptr)
            pane->openMenu({ at, QSize(1, 1) });
    };
    if (IKAppIdleSvr *idle = KApplication::idleSvr())
        idle->add(this, true);
    // refreshFromModel skips the controls when the state it finds equals m_state, so this call
    // gives them their first texts in any case.
    updateEffectControls(); // also where no slide is shown
    refreshFromModel();
}

KxVynCustomAnimationTp::~KxVynCustomAnimationTp()
{
    // The service outlives the pane, and its marks would otherwise still count as shown.
    KEzuDocService::get().areShown = false;
}

void KxVynCustomAnimationTp::build()
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(px(12), px(4), px(12), px(12));
    column->setSpacing(px(8));
    const auto label = [this](const QString &text) { return new QLabel(text, this); };

    m_selectionPane = new KxLinkLabel(this);
    m_selectionPane->initText(tr("Selection Pane"));
    auto *sign = new QLabel(this);
    sign->setPixmap(KApplication::loadIcon(QStringLiteral("iObjectSelect")).pixmap(px(16)));
    auto *link = new QHBoxLayout;
    link->addWidget(sign);
    link->addWidget(m_selectionPane, 1);
    column->addLayout(link);

    m_add = new KLiteButton(tr("Add Effect"), this);
    m_add->setIcon(KApplication::loadIcon(QStringLiteral("CustomAnimation")));
    m_remove = new KLiteButton(tr("Remove"), this);
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(m_add, 1);
    buttons->addWidget(m_remove, 1);
    column->addLayout(buttons);

    m_title = label(QString());
    QFont bold = font();
    bold.setBold(true);
    m_title->setFont(bold);
    // Names of effects are shown as they are, even if they contain something that looks like
    // markup.
    m_title->setTextFormat(Qt::PlainText);
    // Ignored lets a long title be cut off, where its size would otherwise force the pane to be
    // wider.
    m_title->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    column->addWidget(m_title);

    // The index plus 1 is used as KEzuEffect::Start in setStart, and updateEffectControls goes the
    // other way, so the order of the items has to follow that enum.
    m_start = new KComboBox(this);
    for (const KEzuEffect::Start start : { KEzuEffect::OnClick, KEzuEffect::WithPrevious, KEzuEffect::AfterPrevious })
        m_start->addItem(startKindHint(start));
    QPixmap blank(px(16), px(16)); // or the words beside no icon begin elsewhere
    blank.fill(Qt::transparent);
    for (const int index : { 0, 1, 2 })
        m_start->setItemIcon(index, index == 1 ? QIcon(blank) : startKindIcon(index));
    m_propertyBox = new KxVynEffectPropertyComboBox([this] { openProperty(); }, this);
    m_speed = new KComboBox(this);
    auto *form = new QFormLayout;
    form->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    form->setSpacing(px(8));
    form->addRow(m_startLabel = label(tr("&Start:")), m_start);
    form->addRow(m_propertyLabel = label(tr("&Property:")), m_propertyBox);
    form->addRow(m_speedLabel = label(tr("Sp&eed:")), m_speed);
    // A form layout sets the buddy by itself only for labels it makes from a text. Without these,
    // the letters marked with & would lead nowhere.
    const std::pair<QLabel *, QWidget *> buddies[] = { { m_startLabel, m_start }, { m_propertyLabel, m_propertyBox }, { m_speedLabel, m_speed } };
    for (const auto &buddy : buddies)
        buddy.first->setBuddy(buddy.second);
    column->addLayout(form);

    m_list = new KxVynAnimationList(this);
    column->addWidget(m_list, 1);

    m_up = new KLiteButton(this);
    m_down = new KLiteButton(this);
    m_up->setIcon(KApplication::loadIcon(QStringLiteral("AnimationEarlier")));
    m_down->setIcon(KApplication::loadIcon(QStringLiteral("AnimationLater")));
    m_up->setToolTip(tr("Move Earlier"));
    m_down->setToolTip(tr("Move Later"));
    auto *order = new QHBoxLayout;
    order->addWidget(m_orderLabel = label(tr("Re-order")));
    for (KLiteButton *button : { m_up, m_down }) {
        button->setFixedSize(px(32), px(26));
        order->addWidget(button);
    }
    order->addStretch();
    column->addLayout(order);

    m_play = new KLiteButton(tr("Play"), this);
    m_play->setIcon(KApplication::loadIcon(QStringLiteral("AnimationPlay")));
    m_show = new KLiteButton(tr("Slide Show"), this);
    m_show->setIcon(KApplication::loadIcon(QStringLiteral("SlideShow")));
    auto *playing = new QHBoxLayout;
    playing->addWidget(m_play, 1);
    playing->addWidget(m_show, 1);
    column->addLayout(playing);
    m_preview = new KCheckBox(tr("&AutoPreview"), this);
    column->addWidget(m_preview);

    // From top to bottom as laid out. setTabOrder links each control to the one before it, and
    // focusNextPrevChild walks along these links.
    QWidget *chain[] = { m_add, m_remove, m_start, m_propertyBox, m_speed, m_list, m_up, m_down, m_play, m_show, m_preview };
    for (size_t i = 1; i < std::size(chain); ++i)
        setTabOrder(chain[i - 1], chain[i]);
    // After a click, arrows and Delete are still for the shapes or effects that are selected.
    for (QWidget *control : chain) {
        if (control != m_list)
            control->setFocusPolicy(Qt::TabFocus);
    }
}

void KxVynCustomAnimationTp::connectControls()
{
    connect(m_selectionPane, &KxLinkLabel::clicked, this, [this] {
        postAnimationUsageEvent(PaneSelectionPane);
        run("ObjectSelect");
    });
    connect(m_add, &QPushButton::clicked, this, [this] {
        if (m_effects)
            openCommandPopup(m_effects, m_add, [this] { refreshFromModel(); });
    });
    connect(m_remove, &QPushButton::clicked, this, [this] {
        postAnimationUsageEvent(PaneRemove);
        animations::remove();
        refreshFromModel();
    });
    // activated comes only when people choose something. setCurrentIndex in a refresh doesn't
    // raise it, so showing a value never writes it back to the effects.
    connect(m_start, QOverload<int>::of(&QComboBox::activated), this, [this](int index) {
        postAnimationUsageEvent(PaneStart + index);
        setStart(index + 1);
    });
    connect(m_speed, QOverload<int>::of(&QComboBox::activated), this, [this](int index) {
        postAnimationUsageEvent(PaneSpeed);
        // The number is stored with the item, because its text may be a name such as "Fast", a
        // time or "Until Next Click".
        const double seconds = m_speed->itemData(index).toDouble();
        postDurationUsageEvent(seconds);
        change([seconds](KEzuEffect &effect) { setSeconds(&effect, seconds); });
    });
    const auto move = [this](int by) {
        KxLogger::writeOperation(this, by < 0 ? QStringLiteral("KxVynCustomAnimationTp:up") : QStringLiteral("KxVynCustomAnimationTp:down"));
        animations::move(by);
        refreshFromModel();
    };
    connect(m_up, &QPushButton::clicked, this, [move] { move(-1); });
    connect(m_down, &QPushButton::clicked, this, [move] { move(1); });
    connect(m_play, &QPushButton::clicked, this, [this] {
        KxLogger::writeOperation(this, QStringLiteral("KxVynCustomAnimationTp:play"));
        // The press on the button ended what was playing.
        if (!std::exchange(m_isPlaying, false))
            playAnimations();
        refreshFromModel();
    });
    connect(m_show, &QPushButton::clicked, this, [this] {
        KxLogger::writeOperation(this, QStringLiteral("KxVynCustomAnimationTp:slideShow"));
        run("SlideShowFromCurrent");
    });
    // clicked, unlike toggled, isn't raised by the setChecked in refreshFromModel, so a refresh
    // doesn't write the setting.
    connect(m_preview, &QCheckBox::clicked, this, [](bool on) {
        postAnimationUsageEvent(PanePreview);
        if (const auto own = settings())
            own->SetValue(Setting::PlayAutoPreviewEffect, on);
    });

    connect(m_list, &KxVynAnimationList::aboutToBeUsed, this, &KxVynCustomAnimationTp::refreshFromModel);
    connect(m_list, &KxVynAnimationList::selectionEdited, this, [this] {
        animations::chooseAlone(m_list->selected());
        // Needed here, as refreshFromModel will find the list and the model with the same
        // selection and see no reason to repaint.
        KEzuDocService::get().repaint();
        refreshFromModel();
    });
    connect(m_list, &KxVynAnimationList::foldingEdited, this, [this] {
        animations::setUnfoldedTexts(m_list->unfolded());
        // Folding is no part of the state, so it is cleared to have the controls worked out again.
        m_state = {};
        refreshFromModel();
    });
    connect(m_list, &KxVynAnimationList::menuRequested, this, &KxVynCustomAnimationTp::openMenu);
    connect(m_list, &KxVynAnimationList::inheritedMenuRequested, this, &KxVynCustomAnimationTp::openInheritedMenu);
    connect(m_list, &KxVynAnimationList::optionsRequested, this, &KxVynCustomAnimationTp::openEffectOptions);
    connect(m_list, &KxVynAnimationList::removeRequested, this, [this] {
        if (!m_list->selected().empty())
            animations::remove();
        refreshFromModel();
    });
    connect(m_list, &KxVynAnimationList::dropped, this, [this](int group, int index) {
        // Sequences without any effect aren't listed.
        const auto &rows = m_timing->sequences;
        // Turns the number of a listed group into that of a sequence. The first sequence counts
        // even when empty. With effects only in the third one, group 1 passes sequence 0 as the
        // first shown, skips the empty sequence 1 and stops at 2.
        int sequence = 0;
        for (int shown = 0; sequence < int(rows.size()); ++sequence) {
            if ((sequence == 0 || !rows[size_t(sequence)].effects.empty()) && shown++ == group)
                break;
        }
        animations::moveTo(m_list->selected(), sequence, index);
        refreshFromModel();
    });
    connect(m_list, &KxVynAnimationList::hovered, this, [](int id) {
        KEzuDocService &marks = KEzuDocService::get();
        // The list may report the same row many times while the mouse moves, and only another one
        // is worth a repaint.
        if (std::exchange(marks.hovered, id) != id)
            marks.repaint();
    });
    connect(m_list, &KxVynAnimationList::dropPlaceChanged, this, [](int after) {
        KEzuDocService &marks = KEzuDocService::get();
        if (std::exchange(marks.dropsAfter, after) != after)
            marks.repaint();
    });
    connect(m_list, &KxVynAnimationList::delayEdited, this, [this](int id, double delay) {
        // The list works in seconds and the effects in milliseconds: 1.5 becomes 1500.
        changeOne(id, [=](KEzuEffect &effect) { effect.setDelay(delay * MsPerSecond); });
    });
    connect(m_list, &KxVynAnimationList::durationEdited, this, [this](int id, double delay, double duration) {
        changeOne(id, [=](KEzuEffect &effect) {
            effect.setDelay(delay * MsPerSecond);
            effect.setDuration(duration * MsPerSecond);
        });
    });
    connect(m_list, &KxVynAnimationList::passesEdited, this, [this](int id, double passes) {
        changeOne(id, [=](KEzuEffect &effect) { effect.setRepeatCount(passes); });
    });
    connect(m_list, &KxVynAnimationList::waitEdited, this, [this](int id, double wait) {
        // The wait between parts of a text is kept either as a time or as a share of the duration,
        // and the edit keeps whichever the effect has. With a share, 0.2 seconds in an effect of
        // 2000 milliseconds become 0.2 * 1000 / 2000 = 0.1.
        changeOne(id, [=](KEzuEffect &effect) {
            const bool isTime = textDelay(effect).isTime;
            isTime ? effect.setTextDelay(effect.textUnit(), wait * MsPerSecond) : effect.setTextUnit(effect.textUnit(), wait * MsPerSecond / effect.duration());
        });
    });
}

// ---- Changes ----

void KxVynCustomAnimationTp::change(const std::function<void(KEzuEffect &)> &change, bool plays)
{
    // Noted before the change and chosen again after it, so that the same effects stay selected
    // for the next edit and for the preview.
    const std::vector<int> ids = animations::selected();
    if (SUCCEEDED(animations::changeSelected([&](KEzuOperation &, KEzuEffect &effect) { change(effect); }))) {
        animations::choose(ids);
        if (plays)
            playChangedAnimations();
    }
    refreshFromModel();
}

void KxVynCustomAnimationTp::changeOne(int id, const std::function<void(KEzuEffect &)> &change)
{
    // Changes one effect whether or not it is selected, and starts no preview. It is looked up by
    // id within the operation, since it may be gone by now, and the result says whether there was
    // something to change.
    animations::change([&](KEzuOperation &timing) {
        KEzuEffect *effect = timing.find(id);
        if (effect)
            change(*effect);
        return effect != nullptr;
    });
    refreshFromModel();
}

void KxVynCustomAnimationTp::setStart(int start)
{
    // start runs from 1 to 3. No preview follows, unlike after a change of speed.
    change([start](KEzuEffect &effect) { effect.setStart(KEzuEffect::Start(start)); }, false);
}

KCommand *KxVynCustomAnimationTp::command(const char *name) const
{
    // Null when the window has no commands or none of this name. run then does nothing, and
    // refreshFromModel disables the button for the slide show.
    return m_window->commands() ? m_window->commands()->command(QString::fromLatin1(name)) : nullptr;
}

void KxVynCustomAnimationTp::run(const char *name)
{
    if (KCommand *own = command(name))
        own->trigger();
}

void KxVynCustomAnimationTp::openEffectOptions(bool timing)
{
    postAnimationUsageEvent(timing ? MenuTiming : MenuOptions);
    showEffectOptions(this, timing ? 1 : 0);
    refreshFromModel();
}

void KxVynCustomAnimationTp::openMenu(const QRect &beside)
{
    const int start = animations::commonStart();
    auto *menu = new QMenu(this);
    const char *const starts[] = { QT_TR_NOOP("Start On &Click"), QT_TR_NOOP("Start &With Previous"), QT_TR_NOOP("Start &After Previous") };
    const bool can = animations::canChange();
    auto *oneOf = new QActionGroup(menu);
    for (int i = 0; i < 3; ++i) {
        // The number is captured by value, because the action runs long after the loop has ended.
        QAction *action = menu->addAction(tr(starts[i]), this, [this, i] {
            postAnimationUsageEvent(MenuStart + i);
            setStart(i + 1);
        });
        action->setIcon(startKindIcon(i));
        action->setCheckable(true);
        oneOf->addAction(action);
        // A common start that is none of the three leaves every item unchecked.
        action->setChecked(start == i + 1);
        action->setEnabled(can);
    }
    menu->addSeparator();
    menu->addAction(tr("&Effect Options..."), this, [this] { openEffectOptions(false); })->setEnabled(can);
    menu->addAction(tr("&Timing..."), this, [this] { openEffectOptions(true); })->setEnabled(can);
    menu->addAction(m_list->isAdvancedTimelineShown() ? tr("&Hide Advanced Timeline") : tr("&Show Advanced Timeline"), this,
        [this] {
            // From now on the timeline is as people chose it, so the end of a preview must not
            // hide it again.
            m_hidesTimes = false;
            m_list->showTimeline(!m_list->isAdvancedTimelineShown());
        });
    menu->addAction(tr("&Remove"), this, [this] {
        postAnimationUsageEvent(MenuRemove);
        animations::remove();
        refreshFromModel();
    })->setEnabled(can);
    // With a real row or button the menu is placed beside it and doesn't cover it. A mere point,
    // passed as a rectangle of 1 by 1, becomes the corner of the menu.
    if (beside.height() > 1)
        showMenu(menu, KPopupWidget::placeBeside(beside, menu->sizeHint()), beside);
    else
        showMenu(menu, beside.topLeft());
}

void KxVynCustomAnimationTp::openInheritedMenu(const QPoint &at, bool ofMaster)
{
    auto *menu = new QMenu(this);
    menu->addAction(tr("Copy &Effects to Slide"), this, [this] {
        animations::copyInherited();
        refreshFromModel();
    })->setEnabled(animations::canChange());
    menu->addAction(ofMaster ? tr("View Slide &Master") : tr("View Slide &Layout"), this,
        [ofMaster] { runCommand(CommandCall::here(ofMaster ? CmdViewMaster : CmdViewLayout)); });
    showMenu(menu, at);
}

/// Motion paths have a menu of their own.
void KxVynCustomAnimationTp::openProperty()
{
    // common returns the value that the selected effects share, or its first argument when they
    // differ. A mixed selection therefore isn't treated as motion paths.
    const int kind = animations::common(0, [](const KEzuEffect &effect) { return effect.kind(); });
    postAnimationUsageEvent(kind == KEzuEffect::MotionPath ? PanePath : PaneDirection);
    if (kind != KEzuEffect::MotionPath) {
        if (m_property)
            openCommandPopup(m_property, m_propertyBox, [this] { refreshFromModel(); });
        return;
    }
    auto *menu = new QMenu(this);
    auto *oneOf = new QActionGroup(menu);
    // -1 equals neither 0 nor 1, so with paths of both sorts neither item is checked.
    const int locked = animations::common(-1, [](const KEzuEffect &effect) { return int(effect.isPathLocked()); });
    for (const bool isLocked : { false, true }) {
        QAction *action = oneOf->addAction(isLocked ? tr("&Locked") : tr("&Unlocked"));
        action->setCheckable(true);
        action->setChecked(locked == int(isLocked));
        connect(action, &QAction::triggered, this, [this, isLocked] {
            change([isLocked](KEzuEffect &effect) { effect.setPathLocked(isLocked); }, false);
        });
        menu->addAction(action);
    }
    menu->addSeparator();
    for (const char *name : { "EditMotionPathPoints", "OpenMotionPath", "CloseMotionPath", "ReverseMotionPathDirection" }) {
        KCommand *command = m_window->commands()->command(QString::fromLatin1(name));
        if (!command)
            continue;
        // Text, visibility and state are read right below, and may be out of date without this.
        command->instantUpdate();
        if (!command->isVisible())
            continue;
        QAction *action = menu->addAction(command->text(), this, [command] { command->trigger(); });
        action->setEnabled(command->isEnabled());
        // Checkable only while checked, so commands that are off look like plain items and not
        // like switches.
        action->setCheckable(command->checkedHint());
        action->setChecked(command->checkedHint());
    }
    connect(menu, &QMenu::triggered, this, &KxVynCustomAnimationTp::refreshFromModel, Qt::QueuedConnection); // once it has been done
    const QRect button = KPopupWidget::getWidgetGlobalRect(m_propertyBox);
    showMenu(menu, button.bottomLeft(), button);
}

// ---- What it shows ----

void KxVynCustomAnimationTp::refreshFromModel()
{
    // The order matters: the rows come before the selection that refers to them, and both before
    // updateEffectControls, which reads m_timing and the selection of the list. Playback comes
    // last and is looked at each time, since it can change without any of these.
    KEzuDocService &marks = KEzuDocService::get();
    const auto slide = animations::slide();
    const auto timing = slide ? timingOf(slide.get()) : nullptr;
    // Names and texts of shapes change without their effects.
    QString names;
    for (size_t s = 0; timing && s < timing->sequences.size(); ++s) {
        for (const KEzuEffect &effect : timing->sequences[s].effects)
            names += getEffectTargetDisplayName(shapeOf(slide.get(), effect), effect.target()) + QLatin1Char('\n');
    }
    // The list also has the effects of the pages that this slide follows. The addresses of their
    // timing go into the same string, so that another timing there counts as a change as well.
    for (ISlideBase *page = slide.get(); page; page = page->getFollowedSlide())
        names += QString::number(quintptr(timingBytes(page).get()));
    // Timings are compared as pointers and not by content, so this relies on getting another
    // object once an effect has changed.
    if (timing != m_timing || names != m_names) {
        m_timing = timing;
        m_names = names;
        m_list->setUnfolded(animations::unfoldedTexts());
        m_list->setRows(timing ? effectRows(slide.get(), *timing) : std::vector<AnimationGroup>(), timing ? inheritedRows(slide.get()) : std::vector<InheritedEffectRecord>());
        marks.repaint();
    }
    if (std::exchange(marks.areShown, isVisible()) != marks.areShown)
        marks.repaint();
    const std::vector<int> ids = timing ? animations::selected() : std::vector<int>();
    if (ids != m_list->selected()) {
        m_list->setSelected(ids);
        marks.repaint();
    }
    // Asked whenever nobody does anything, so only what can have changed is worked out.
    const bool hasShapes = !animations::targets().shapes.empty();
    // Holds what updateEffectControls depends on. Whoever makes a control depend on something else
    // has to add it here, or that control won't follow. Suitable effects are only looked for when
    // there are shapes.
    const State now { timing, ids, animations::canChange(), hasShapes, hasShapes && animations::suitableEffects() };
    if (!(now == m_state)) {
        m_state = now;
        updateEffectControls();
    }
    m_isPlaying = isPlayingPreview();
    constexpr int FrameTime = 40;
    // Runs once for each preview, when the timer isn't active yet. A second pass would find the
    // timeline already open, set m_hidesTimes to false and so leave it open after the end.
    if (m_isPlaying && !m_following.isActive()) {
        m_following.start(FrameTime, this);
        // People see when which effect plays.
        m_hidesTimes = !m_list->isAdvancedTimelineShown();
        m_list->showTimeline(true);
    }
    const QString play = m_isPlaying ? tr("Stop") : tr("Play");
    // The text tells whether the button already shows the right state, so the icon isn't loaded
    // again at every refresh.
    if (m_play->text() != play) {
        m_play->setText(play);
        m_play->setIcon(KApplication::loadIcon(m_isPlaying ? QStringLiteral("Stop") : QStringLiteral("AnimationPlay")));
    }
    // While something plays the button means Stop, and has to work even if nothing could be
    // started now.
    m_play->setEnabled(m_isPlaying || canPlayAnimations(m_window));
    KCommand *show = command("SlideShowFromCurrent");
    // The enabled state read below is only as new as the last update of the command.
    if (show)
        show->instantUpdate();
    m_show->setEnabled(show && show->isEnabled());
    const auto own = settings();
    m_preview->setChecked(own && own->number(Setting::PlayAutoPreviewEffect));
}

void KxVynCustomAnimationTp::updateEffectControls()
{
    // When the effects themselves were chosen, as by a click in the list, the first button
    // replaces them and needs no suitable shape. Otherwise it adds an effect and depends on
    // canAdd, which refreshFromModel has just stored.
    const bool can = animations::canChange(), changes = animations::areChosenAlone();
    const bool hasEffects = !m_list->selected().empty();
    m_add->setText(changes ? tr("Change") : tr("Add Effect"));
    m_add->setEnabled(can && (changes || m_state.canAdd));
    m_list->setEnabled(m_timing != nullptr);
    m_preview->setEnabled(m_timing != nullptr);
    const std::pair<QWidget *, bool> states[] = { { m_remove, hasEffects }, { m_title, hasEffects }, { m_start, hasEffects }, { m_startLabel, hasEffects } };
    for (const auto &state : states)
        state.first->setEnabled(can && state.second);
    m_up->setEnabled(can && hasEffects && animations::canMove(-1));
    m_down->setEnabled(can && hasEffects && animations::canMove(1));
    m_orderLabel->setEnabled(m_up->isEnabled() || m_down->isEnabled());

    const int start = hasEffects ? animations::commonStart() : 0;
    // With Previous is start 2 and so index 1. Without effects, 0 becomes -1, which leaves the box
    // blank.
    if (m_start->currentIndex() != start - 1)
        m_start->setCurrentIndex(start - 1);
    updatePropertyControl();
    updateSpeedControl();
}

void KxVynCustomAnimationTp::updatePropertyControl()
{
    // Null both when the presets differ and when no effect has one, and isOne tells these apart.
    // Two effects without a preset, both of kind 3, give 3 and count as one. One with and one
    // without give -1 and don't. effectCatalogueName must therefore accept null.
    const EffectCatalogueEntry *preset
        = animations::common<const EffectCatalogueEntry *>(nullptr, [](const KEzuEffect &effect) { return presetOf(effect); });
    // Effects of other programs may have no name, but still be of one kind.
    const bool isOne = preset || animations::common(-1, [](const KEzuEffect &effect) { return presetOf(effect) ? -1 : effect.kind(); }) >= 0;
    m_title->setText(m_list->selected().empty() ? tr("Modify effect") : isOne ? tr("Modify: %1").arg(effectCatalogueName(preset)) : tr("Modify selected effects"));
    // An empty value still goes to the box below, so that nothing of the last effect stays there.
    const EffectPropertyValue property = m_list->selected().empty() ? EffectPropertyValue() : readEffectPropertyValue();
    const bool has = animations::canChange() && property;
    m_propertyLabel->setText(property ? property.label : tr("&Property:"));
    m_propertyLabel->setEnabled(has);
    m_propertyBox->setEnabled(has);
    m_propertyBox->show(property);
}

void KxVynCustomAnimationTp::updateSpeedControl()
{
    // Has to differ from every number that secondsOf can return, or a real duration would be taken
    // for a mixed selection.
    constexpr double Mixed = -2;
    const double seconds = animations::common(Mixed, [](const KEzuEffect &effect) { return secondsOf(effect); });
    // Effects timed in different ways share no pace, which disables the box just as an empty
    // selection does.
    const Pace pace = m_list->selected().empty() ? Pace::None : animations::common(Pace::None, effectTimingKind);
    const bool has = animations::canChange() && pace != Pace::None, lasts = pace == Pace::Duration;
    m_speed->setEnabled(has);
    m_speedLabel->setEnabled(has);
    m_speedLabel->setText(lasts ? tr("Dur&ation:") : tr("Sp&eed:"));
    QVector<QPair<QString, double>> items;
    // The seconds are the same in both cases, only the words differ: 2 appears as a time for a
    // duration and as "Medium" for a speed.
    for (const Speed &speed : speeds)
        items.append({ lasts ? textOfSeconds(speed.seconds) : tr(speed.name), speed.seconds });
    if (lasts)
        items += { { tr("Until Next Click"), LastsUntilClick }, { tr("Until End of Slide"), LastsOn } };
    const auto find = [&] {
        // Durations went through a division or a file, so they are compared with a tolerance. The
        // result is items.size() when none fits.
        return int(std::find_if(items.begin(), items.end(), [&](const auto &item) { return qAbs(item.second - seconds) < 0.01; }) - items.begin());
    };
    // A value outside the table gets an item of its own at the top. For a speed of 1.5 seconds
    // find returns 6, the size of the list, and after the insertion it returns 0.
    if (has && seconds != Mixed && find() == items.size())
        items.prepend({ textOfSeconds(seconds), seconds });
    // The box is filled again only if a text differs, so a refresh with the same choices doesn't
    // clear it.
    bool isSame = m_speed->count() == items.size();
    for (int i = 0; isSame && i < items.size(); ++i)
        isSame = m_speed->itemText(i) == items[i].first;
    if (!isSame) {
        m_speed->clear();
        for (const auto &item : items)
            m_speed->addItem(item.first, item.second);
    }
    // -1 shows no item, for a mixed selection or effects without a speed.
    m_speed->setCurrentIndex(has && seconds != Mixed ? find() : -1);
}

bool KxVynCustomAnimationTp::event(QEvent *event)
{
    // A hidden pane ignores idle time and does no work for it.
    if (int(event->type()) == IdleRefreshEvent && isVisible()) {
        refreshFromModel();
    } else if (event->type() == QEvent::Show || event->type() == QEvent::Hide) {
        KEzuDocService &marks = KEzuDocService::get();
        marks.areShown = event->type() == QEvent::Show;
        // A hidden list may not hear the mouse leave, so the mark under it is dropped here.
        marks.hovered = 0;
        marks.repaint();
    }
    return QWidget::event(event);
}

void KxVynCustomAnimationTp::timerEvent(QTimerEvent *event)
{
    // Other timers of the widget belong to the base class.
    if (event->timerId() != m_following.timerId())
        return QWidget::timerEvent(event);
    const PlayedMoment moment = playedMoment();
    // Set before the test for the end, so the list also gets the last position.
    m_list->setPlayPosition(moment.click, moment.seconds);
    // Stops the timer, hides the timeline only if the preview had opened it, and lets the refresh
    // turn Stop back into Play.
    if (!isPlayingPreview()) {
        m_following.stop();
        if (std::exchange(m_hidesTimes, false))
            m_list->showTimeline(false);
        refreshFromModel();
    }
}

void KxVynCustomAnimationTp::keyPressEvent(QKeyEvent *event)
{
    // Escape gives the keys back to the window and goes no further up from here.
    if (event->key() == Qt::Key_Escape)
        returnKeys(m_window);
    else
        QWidget::keyPressEvent(event);
}

/// Stays in the pane: Escape and a click lead back to the slide.
bool KxVynCustomAnimationTp::focusNextPrevChild(bool next)
{
    // The focus chain is a ring through the whole window, so the walk also meets widgets outside
    // the pane and passes over them. It ends at the latest when it is back at its start, which is
    // m_add if nothing here has the focus.
    QWidget *start = focusWidget() ? focusWidget() : m_add;
    QWidget *widget = start;
    do {
        widget = next ? widget->nextInFocusChain() : widget->previousInFocusChain();
        if (isAncestorOf(widget) && widget->isVisibleTo(this) && widget->isEnabled() && (widget->focusPolicy() & Qt::TabFocus)) {
            widget->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
            // setWidget put the pane into the viewport, so the scroll area is the parent of its
            // parent. Both have to exist when this is called.
            if (auto *area = qobject_cast<QScrollArea *>(parentWidget()->parentWidget()))
                area->ensureWidgetVisible(widget);
            return true;
        }
    } while (widget != start);
    // Also true when no other control can take the focus, because false would let the parent move
    // it out of the pane.
    return true;
}
