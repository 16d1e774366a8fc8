/*
 * Lets the user change how a presentation is shown. The constructor builds the fields and ties
 * them together; dialogUpdate() then gets the settings and fills the fields through read(),
 * readDisplays() and readPen(), and followType() enables what fits the type of show. On OK,
 * accept() hands the choice of display directly to the settings and lets write() put the rest
 * within one transaction, whose done flag tells whether a value changed. Nothing reaches the
 * settings before that, so Cancel has nothing to take back.
 */
#include "vyn/ui/show/set_up_show_dialog.h"

#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/app/gallery/color_combo.h"
#include "core/app/widgets/spin_box.h"
#include "core/base/ptr.h"
#include "core/base/variant.h"
#include "core/layer/document.h"
#include "core/store/trans_guard.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/formats.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/show/displays.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/ui/show/display_settings.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>

#include <algorithm>

using oldapi::ZavTriState;
using zbase::tv_stdptr;

// These numbers, and those of the two enums below, are both the ids of the radio buttons and the
// values of the settings. write() passes checkedId() on as it is, so they can't be renumbered.
enum Type { BySpeaker = 1, InWindow = 2, AtKiosk = 3 };
enum Range { AllSlides = 1, SomeSlides = 2, CustomShow = 3 };
enum Advance { ByHand = 1, ByTime = 2 };

// With a null layout the caller places the button itself, beside the field that belongs to it.
static QRadioButton *addChoice(QButtonGroup *group, QVBoxLayout *layout, int id, const QString &text)
{
    auto *button = new QRadioButton(text);
    group->addButton(button, id);
    if (layout)
        layout->addWidget(button);
    return button;
}

static QVBoxLayout *addBox(QGridLayout *grid, int row, int column, const QString &title)
{
    auto *box = new QGroupBox(title);
    auto *layout = new QVBoxLayout(box);
    grid->addWidget(box, row, column);
    return layout;
}

// Most fields start without a parent and get one when their layout becomes part of a box. The
// button groups are no widgets that a layout could adopt, so they are given the dialog at once.
KxSetupShowDlg::KxSetupShowDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_type(new QButtonGroup(this))
    , m_range(new QButtonGroup(this))
    , m_advance(new QButtonGroup(this))
    , m_loops(new QCheckBox(tr("&Loop continuously until 'Esc'")))
    , m_animations(new QCheckBox(tr("S&how Without Animation")))
    , m_first(new KxHexSpinBox)
    , m_last(new KxHexSpinBox)
    , m_shows(new QComboBox)
    , m_display(new QComboBox)
    , m_presenter(new QCheckBox(tr("Sho&w presenter view")))
    , m_pen(new KColorCombobox)
    , m_untimed(new QLabel(tr("No slide has a time after which the next one comes.\nVisitors see only the first one, unless it has buttons.")))
{
    setWindowTitle(tr("Set Up Show"));
    setWndClassName(this, "KxSetupShowDlg");
    auto *grid = new QGridLayout(this);

    QVBoxLayout *type = addBox(grid, 0, 0, tr("Show type"));
    addChoice(m_type, type, BySpeaker, tr("&Presented by a speaker(Full screen)"));
    addChoice(m_type, type, AtKiosk, tr("Browsed at a &kiosk(Full screen)"));
    addChoice(m_type, type, InWindow, tr("&Browsed by an individual(window)"));
    type->addStretch();

    QVBoxLayout *range = addBox(grid, 0, 1, tr("Show slides"));
    addChoice(m_range, range, AllSlides, tr("&All"));
    auto *numbers = new QHBoxLayout;
    numbers->addWidget(addChoice(m_range, nullptr, SomeSlides, tr("&From:")));
    numbers->addWidget(m_first);
    auto *lastLabel = new QLabel(tr("&to:"));
    lastLabel->setBuddy(m_last);
    numbers->addWidget(lastLabel);
    numbers->addWidget(m_last);
    numbers->addStretch();
    range->addLayout(numbers);
    auto *custom = new QHBoxLayout;
    custom->addWidget(addChoice(m_range, nullptr, CustomShow, tr("&Custom show:")));
    custom->addWidget(m_shows, 1);
    range->addLayout(custom);

    QVBoxLayout *options = addBox(grid, 1, 0, tr("Show options"));
    options->addWidget(m_loops);
    options->addWidget(m_animations);
    auto *pen = new QHBoxLayout;
    auto *penLabel = new QLabel(tr("P&en color:"));
    penLabel->setBuddy(m_pen);
    m_pen->init(nullptr, false, false);
    pen->addWidget(penLabel);
    pen->addWidget(m_pen);
    pen->addStretch();
    options->addLayout(pen);

    QVBoxLayout *advance = addBox(grid, 1, 1, tr("Advance slides"));
    addChoice(m_advance, advance, ByHand, tr("&Manually"));
    addChoice(m_advance, advance, ByTime, tr("&Using timings, if present"));

    auto *monitors = new QGroupBox(tr("Multiple monitors"));
    auto *row = new QGridLayout(monitors);
    auto *displayLabel = new QLabel(tr("Display slide show &on:"));
    displayLabel->setBuddy(m_display);
    row->addWidget(displayLabel, 0, 0);
    row->addWidget(m_display, 0, 1);
    row->addWidget(m_presenter, 1, 0, 1, 2);
    auto *settings = new QPushButton(tr("Advanced &Settings For Monitor"));
    // Push buttons in a dialog are auto-default by nature, and Enter could then open the display
    // settings instead of confirming.
    settings->setAutoDefault(false);
    connect(settings, &QPushButton::clicked, this, [this] {
        if (!openDisplaySettings())
            zMessageBox(this, tr("This desktop has no display settings that could be opened."), {}, BoxInformation);
    });
    row->addWidget(settings, 2, 0, 1, 2, Qt::AlignLeft);
    row->setColumnStretch(1, 1);
    grid->addWidget(monitors, 2, 0, 1, 2);

    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    grid->addWidget(m_untimed, 3, 0, 1, 2);
    grid->addWidget(buttons, 4, 0, 1, 2);

    const auto choose = [this](Range range) { return [this, range] { m_range->button(range)->setChecked(true); }; };
    // idClicked comes from clicks, not from setChecked(). So read() can check a type without
    // touching the stored loop setting, while a click on a type sets looping to what is usual for
    // it: on for a kiosk, off for the others.
    connect(m_type, &QButtonGroup::idClicked, this, [this](int type) {
        m_loops->setChecked(type == AtKiosk);
        if (type == AtKiosk)
            m_advance->button(ByTime)->setChecked(true);
        followType(type);
    });
    connect(m_range, &QButtonGroup::idClicked, this, [this](int range) {
        if (range == SomeSlides) {
            m_first->setFocus();
            m_first->selectAll();
        } else if (range == CustomShow) {
            m_shows->setFocus();
        }
    });
    // Either signal marks the pen as chosen by the user. Without this mark write() leaves the
    // stored color alone.
    connect(m_pen, &KColorCombobox::currentColorChanged, this, [this] { m_isPenChosen = true; });
    connect(m_pen, &KColorCombobox::sameColorSet, this, [this] { m_isPenChosen = true; });
    // The 1 of a 12 is no slide that anybody means.
    m_first->setKeyboardTracking(false);
    m_last->setKeyboardTracking(false);
    // A show runs forwards.
    connect(m_first, QOverload<int>::of(&QSpinBox::valueChanged), this, [this](int first) { m_last->setValue(qMax(m_last->value(), first)); });
    // Each box pulls the other along: from 3 to 7, a first slide of 9 makes it 9 to 9, and a last
    // slide of 4 then makes it 4 to 4. This comes to rest because valueChanged isn't sent for an
    // equal value.
    connect(m_last, QOverload<int>::of(&QSpinBox::valueChanged), this, [this](int last) { m_first->setValue(qMin(m_first->value(), last)); });
    // Who changes a number means the range. setChecked() sends no idClicked, so the handler above
    // doesn't move the focus to the first box while somebody is still in the second.
    connect(m_first, QOverload<int>::of(&QSpinBox::valueChanged), this, choose(SomeSlides));
    connect(m_last, QOverload<int>::of(&QSpinBox::valueChanged), this, choose(SomeSlides));
    // activated comes only from the user, so filling the list in read() doesn't choose the custom
    // show.
    connect(m_shows, QOverload<int>::of(&QComboBox::activated), this, choose(CustomShow));
    // Has to come after the boxes are in the grid: findChildren() sees only what already belongs
    // to the dialog.
    for (QRadioButton *button : findChildren<QRadioButton *>())
        button->installEventFilter(this);
}

/// A double click on a choice is the last one.
bool KxSetupShowDlg::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonDblClick && qobject_cast<QRadioButton *>(watched)) {
        // click() checks the button and also runs the rules for its group, such as looping for a
        // kiosk, before accept() reads the fields.
        static_cast<QRadioButton *>(watched)->click();
        accept();
        return true;
    }
    return KxShellDialog::eventFilter(watched, event);
}

HRESULT KxSetupShowDlg::dialogUpdate()
{
    m_presentation = zbase::queryInterface<vynoldapi::_Presentation>(objParam());
    if (!m_presentation || FAILED(m_presentation->get_SlideShowSettings(m_settings.put())))
        return E_FAIL;
    // Comes first, since it makes sure that a type is checked. followType() and the focus below
    // depend on that.
    read();
    readDisplays();
    readPen();
    followType(m_type->checkedId());
    m_type->checkedButton()->setFocus();
    return S_OK;
}

KxSetupShowDlg::~KxSetupShowDlg() = default;

void KxSetupShowDlg::read()
{
    // These values stand wherever a getter fails and writes nothing.
    int32_t type = BySpeaker, range = AllSlides, advance = ByTime, first = 0, last = 0, count = 0, shows = 0;
    ZavTriState loops = oldapi::zavFalse, animations = oldapi::zavTrue;
    m_settings->get_ShowType(&type);
    m_settings->get_RangeType(&range);
    m_settings->get_AdvanceMode(&advance);
    m_settings->get_StartingSlide(&first);
    m_settings->get_EndingSlide(&last);
    m_settings->get_LoopUntilStopped(&loops);
    m_settings->get_ShowWithAnimation(&animations);
    tv_stdptr<vynoldapi::Slides> slides;
    if (SUCCEEDED(m_presentation->get_Slides(slides.put())) && slides)
        slides->get_Count(&count);
    tv_stdptr<vynoldapi::_Slide> slide;
    // The boxes hold slide numbers, not positions: if the first slide has number 5 and there are 4
    // slides, they run from 5 to 8.
    if (count > 0 && SUCCEEDED(slides->Item(KVariant(int32_t(1)), slide.put())) && SUCCEEDED(slide->get_SlideNumber(&m_firstSlide)))
        m_lastSlide = m_firstSlide + count - 1;
    const bool isSome = range == SomeSlides && count > 0;
    for (QSpinBox *box : { m_first, m_last }) {
        // Without this, filling the boxes would check "From" and let one box change the other.
        const QSignalBlocker quiet(box);
        box->setRange(m_firstSlide, m_lastSlide);
        box->setEnabled(count > 0);
        // The limits have to be set before the value, which is clamped to them: a stored 12
        // becomes 8 if the last slide has number 8. While another range is in use, the boxes show
        // the whole presentation.
        box->setValue(box == m_first ? isSome ? first : m_firstSlide : isSome ? last : m_lastSlide);
    }
    m_range->button(SomeSlides)->setEnabled(count > 0);

    tv_stdptr<vynoldapi::NamedSlideShows> named;
    m_settings->get_NamedSlideShows(named.put());
    if (named)
        named->get_Count(&shows);
    for (int32_t i = 1; i <= shows; ++i) {
        tv_stdptr<vynoldapi::NamedSlideShow> show;
        zbase::tv_bstr name;
        if (SUCCEEDED(named->Item(KVariant(i), show.put())) && SUCCEEDED(show->get_Name(name.put())))
            m_shows->addItem(name.toQString());
    }
    zbase::tv_bstr chosen;
    m_settings->get_SlideShowName(chosen.put());
    const int own = m_shows->findText(chosen.toQString(), Qt::MatchExactly | Qt::MatchCaseSensitive);
    // For a name that isn't in the list, own is -1. The box then shows the first show, but the
    // range falls back to all slides, so that OK doesn't pick a different show unasked.
    m_shows->setCurrentIndex(qMax(0, own));
    if (range == CustomShow && own < 0)
        range = AllSlides; // it is gone
    m_shows->setEnabled(shows > 0);
    m_range->button(CustomShow)->setEnabled(shows > 0);

    // Only 1 to 3 have a button, and button() gives null for other ids. A stored 0 becomes 1, a 7
    // becomes 3.
    m_type->button(qBound(1, type, 3))->setChecked(true);
    m_range->button(qBound(1, range, 3))->setChecked(true);
    m_advance->button(advance == ByHand ? ByHand : ByTime)->setChecked(true);
    m_loops->setChecked(loops != oldapi::zavFalse);
    // The box says "without" where the setting says "with", so the value is turned round here and
    // again in write().
    m_animations->setChecked(animations == oldapi::zavFalse);
}

void KxSetupShowDlg::readDisplays()
{
    const int count = separateDisplays().size();
    int32_t display = 0;
    ZavTriState presenter = oldapi::zavFalse;
    m_settings->get_DisplaySlideShowOn(&display);
    m_settings->get_ShowPresenterView(&presenter);
    m_display->addItem(tr("Primary Monitor"));
    for (int i = 1; i < count; ++i)
        m_display->addItem(tr("Monitor %1").arg(i + 1));
    // The setting counts displays from 0, the primary one, just as the rows do. If the stored
    // display isn't connected, the second one is taken, or the primary one if it is alone: a
    // stored 3 gives row 1 with two displays and row 0 with one.
    m_display->setCurrentIndex(display < count ? display : count > 1 ? 1 : 0);
    m_presenter->setChecked(presenter != oldapi::zavFalse);
}

void KxSetupShowDlg::readPen()
{
    tv_stdptr<vynoldapi::ColorFormat> color;
    int32_t rgb = 0xFF;
    if (SUCCEEDED(m_settings->get_PointerColor(color.put())) && color)
        color->get_RGB(&rgb);
    // Red is in the lowest byte, the reverse of the usual hex notation: 0x563412 has red 0x12,
    // green 0x34 and blue 0x56. The default 0xFF is thus pure red.
    m_pen->setCurrentColor(QColor(rgb & 0xFF, rgb >> 8 & 0xFF, rgb >> 16 & 0xFF), false);
}

// Runs when the dialog is filled and after each click on a type. It only enables and shows fields;
// their values are left to read() and to the click handler.
void KxSetupShowDlg::followType(int type)
{
    const bool isKiosk = type == AtKiosk;
    m_loops->setEnabled(!isKiosk);
    const auto *presentation = dynamic_cast<KVPresentation *>(m_presentation.query<IKDocument>().get());
    const std::vector<ISlide *> slides = presentation ? slidesOf(presentation->coreDocument()) : std::vector<ISlide *>();
    // A negative advanceTime means that the slide waits; 0 is a time, too. One timed slide is
    // enough to hide the hint. For an empty list none_of() is true, so a kiosk without slides
    // shows it.
    m_untimed->setVisible(isKiosk && std::none_of(slides.begin(), slides.end(), [](ISlide *slide) { return slideTransition(slide).advanceTime >= 0; }));
    m_pen->setEnabled(type == BySpeaker);
    for (QAbstractButton *button : m_advance->buttons())
        button->setEnabled(!isKiosk);
    // Also before the other displays are there.
    m_display->setEnabled(type != InWindow);
    m_presenter->setEnabled(type != InWindow);
    // Comes last, because each label copies the state that its field has by now. That includes
    // fields that read() disabled, such as the last slide of an empty presentation.
    for (QLabel *label : findChildren<QLabel *>()) {
        if (label->buddy())
            label->setEnabled(label->buddy()->isEnabled());
    }
}

/// Sets a value unless it is so already.
template <class Value, class Object>
static bool put(Object *object, HRESULT (Object::*get)(Value *), HRESULT (Object::*set)(Value), Value value)
{
    // A getter that fails counts as a difference, so the value is set anyway. The result is true
    // only if the setter succeeded; a refused value isn't reported as a change.
    Value now {};
    return (FAILED((object->*get)(&now)) || now != value) && SUCCEEDED((object->*set)(value));
}

bool KxSetupShowDlg::write()
{
    using Settings = vynoldapi::SlideShowSettings;
    Settings *settings = m_settings.get();
    const auto state = [](bool on) { return on ? oldapi::zavTrue : oldapi::zavFalse; };
    bool isChanged = put<int32_t>(settings, &Settings::get_ShowType, &Settings::put_ShowType, m_type->checkedId());
    // |= and not ||, which would skip all further setters after the first change.
    isChanged |= put<int32_t>(settings, &Settings::get_RangeType, &Settings::put_RangeType, m_range->checkedId());
    // Slide numbers and the name of the custom show are written only for the range that uses them.
    // For another range the stored ones stay.
    if (m_range->checkedId() == SomeSlides) {
        isChanged |= put<int32_t>(settings, &Settings::get_StartingSlide, &Settings::put_StartingSlide, m_first->value());
        isChanged |= put<int32_t>(settings, &Settings::get_EndingSlide, &Settings::put_EndingSlide, m_last->value());
    }
    if (m_range->checkedId() == CustomShow) {
        zbase::tv_bstr now;
        settings->get_SlideShowName(now.put());
        // The temporary string lives until the end of the whole expression, so its pointer is good
        // throughout the call.
        isChanged |= now.toQString() != m_shows->currentText() && SUCCEEDED(settings->put_SlideShowName(zbase::tv_bstr(m_shows->currentText()).get()));
    }
    isChanged |= put<int32_t>(settings, &Settings::get_AdvanceMode, &Settings::put_AdvanceMode, m_advance->checkedId());
    isChanged |= put(settings, &Settings::get_LoopUntilStopped, &Settings::put_LoopUntilStopped, state(m_loops->isChecked()));
    isChanged |= put(settings, &Settings::get_ShowWithAnimation, &Settings::put_ShowWithAnimation, state(!m_animations->isChecked()));
    tv_stdptr<vynoldapi::ColorFormat> color;
    if (m_isPenChosen && SUCCEEDED(settings->get_PointerColor(color.put())) && color) {
        const QColor chosen = m_pen->currentColor().toQColor();
        // The cast is needed for put(): both accessors are members of the base interface, and the
        // template has to deduce one and the same Object from all arguments. The bytes are packed
        // as readPen() takes them apart, red lowest.
        isChanged |= put<int32_t>(static_cast<oldapi::ZavColorFormat *>(color.get()), &oldapi::ZavColorFormat::get_RGB, &oldapi::ZavColorFormat::put_RGB,
            chosen.red() | chosen.green() << 8 | chosen.blue() << 16);
    }
    return isChanged;
}

void KxSetupShowDlg::accept()
{
    // Who confirms by key hasn't left the field.
    m_first->interpretText();
    m_last->interpretText();
    // These belong to the computer, not to the presentation.
    if (m_display->isEnabled()) {
        if (m_display->count() > 1) // nobody chooses from one
            m_settings->put_DisplaySlideShowOn(m_display->currentIndex());
        // Written with a single display, too, unlike the choice above. For a show in a window both
        // settings stay as they were.
        m_settings->put_ShowPresenterView(m_presenter->isChecked() ? oldapi::zavTrue : oldapi::zavFalse);
    }
    if (const auto document = m_presentation.query<IKDocument>()) {
        // The guard encloses all that write() sets, so the changes form one step under this name.
        // OK without a change leaves done false.
        KTransToolGuard step(document->GetTextTransactionTool(), tr("Set Up Show"));
        step.done = write();
    }
    KxShellDialog::accept();
}
