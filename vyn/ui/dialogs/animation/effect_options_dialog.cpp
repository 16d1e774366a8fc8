/*
 * Builds and runs the modal dialog that changes the selected animation effects of a slide. Its
 * controls start from the value the effects share, and what the user touches is stored in m_writes
 * as a function per setting, or as a flag or a sound beside it. Nothing reaches the slide until
 * accept reads the two typed boxes and runs the stored functions over the effects inside
 * animations::change. So untouched settings keep the effects' own values, and Cancel has nothing
 * to take back.
 */
#include "vyn/ui/dialogs/animation/effect_options_dialog.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/app/gallery/color_combo.h"
#include "core/app/style/style.h"
#include "core/app/widgets/widgets.h"
#include "core/app/window/main_window.h"
#include "core/base/file_units.h"
#include "core/drawing/shape.h"
#include "core/runtime/typed_number.h"
#include "vyn/animation/model/effect_times.h"
#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/model/target_names.h"
#include "vyn/animation/presets/color_mode.h"
#include "vyn/animation/presets/text_units.h"
#include "vyn/animation/timing/sound_list.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/animation/effect_marks.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/dialogs/media/sound_file.h"
#include "vyn/ui/media/volume_popup.h"
#include "vyn/ui/panes/animation/effect_property.h"
#include "vyn/ui/panes/animation/effect_rows.h"
#include "vyn/ui/panes/animation/effect_signs.h"
#include "vyn/ui/registration.h"
#include "vyn/ui/usage/animation_usage.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QRegularExpression>
#include <QToolButton>

#include <algorithm>
#include <set>

namespace {

// Mixed stands for values that differ among the effects. It is compared with ==, so it has to come
// through unchanged: conversions such as ms to seconds belong inside the function given to common,
// not around its result.
constexpr double Percent = 100, Mixed = -1e9;

struct Choice {
    const char *text;
    double value;
};
// The two entries without a number must stay last, because setPace drops the last two unless the
// effects have a duration.
constexpr Choice speeds[] = { { QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "%d seconds(Extremely Slow)"), 20 },
    { QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "%d seconds(Very Slow)"), 5 },
    { QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "%d seconds(Slow)"), 3 },
    { QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "%d seconds(Medium)"), 2 },
    { QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "%d seconds(Fast)"), 1 },
    { QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "%.1f seconds(Very Fast)"), 0.5 },
    { QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "Until Next Click"), LastsUntilClick },
    { QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "Until End of Slide"), LastsOn } };
constexpr Choice repeats[] = { { QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "(None)"), 1 }, { "2", 2 }, { "3", 3 }, { "4", 4 }, { "5", 5 },
    { "10", 10 }, { QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "Until Next Click"), KEzuEffect::UntilNextClick },
    { QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "Until End of Slide"), KEzuEffect::UntilSlideEnds } };
// The index goes into the box as data and is cast to TextBuild in accept, so the order has to be
// that of the enumeration.
constexpr const char *builds[] = { QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "As one Object"),
    QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "All paragraphs at once"), QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "By 1st Level paragraphs"),
    QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "By 2nd Level paragraphs"), QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "By 3rd Level paragraphs"),
    QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "By 4th Level paragraphs"), QT_TRANSLATE_NOOP("KxVynAnimationOptionsDlg", "By 5th Level paragraphs") };

// Translates first and fills in the value afterwards, so a translation has to keep the
// placeholder: 5 gives "5 seconds(Very Slow)", 0.5 gives "0.5 seconds(Very Fast)". Entries without
// one pass unchanged.
QString textOf(const Choice &choice)
{
    return KxVynAnimationOptionsDlg::tr(choice.text)
        .replace(QLatin1String("%d"), QString::number(choice.value))
        .replace(QLatin1String("%.1f"), QString::number(choice.value, 'f', 1));
}

/// A number with or without a unit, or hours, minutes and seconds; negative for other texts.
double numberIn(const QString &text)
{
    // Hours are optional: "1:02:03" gives (1 * 60 + 2) * 60 + 3 = 3723, and in "2:30" the missing
    // group reads as 0, which leaves 150. The seconds may have decimals after a point or a comma.
    static const QRegularExpression clock(QStringLiteral("^\\s*(?:(\\d+):)?(\\d+):(\\d{1,2}(?:[.,]\\d+)?)\\s*\\p{L}*\\.?\\s*$"));
    constexpr double Minute = 60;
    const QRegularExpressionMatch time = clock.match(text);
    if (time.hasMatch())
        return (time.captured(1).toDouble() * Minute + time.captured(2).toDouble()) * Minute + typedNumber(time.captured(3));
    // A sign isn't in the pattern, so "-5" doesn't match and ends as -1, like "abc". The callers
    // refuse that by their lower limits.
    static const QRegularExpression unit(QStringLiteral("^\\s*([0-9.,]+)\\s*\\p{L}*\\.?\\s*$"));
    const QRegularExpressionMatch match = unit.match(text);
    bool isNumber = false;
    const double number = match.hasMatch() ? typedNumber(match.captured(1), QLocale(), &isNumber) : 0;
    return isNumber ? number : -1;
}

/// It can come letter by letter. Fills and lines can't, they lie behind the text.
bool movesText(ISlideBase *slide, const KEzuEffect &effect)
{
    constexpr int FillColor = 54, LineColor = 60;
    const EffectCatalogueEntry *preset = presetOf(effect);
    const bool isBehind = effect.target().isBackground || (preset && (preset->number == FillColor || preset->number == LineColor));
    return !isBehind && !paragraphsOf(shapeOf(slide, effect)).empty();
}

bool isPlay(const EffectCatalogueEntry *preset)
{
    constexpr int Play = 83;
    return preset && preset->number == Play;
}

KDoubleSpinBoxBase *numberBox(QWidget *parent, double least, double most, int decimals, double step, double value)
{
    auto *box = new KDoubleSpinBoxBase(parent);
    box->setRange(least, most);
    box->setDecimals(decimals);
    box->setSingleStep(step);
    if (value == Mixed)
        box->clear();
    else
        box->setValue(value);
    return box;
}

}

// Gives the value that the selected effects share, or none once two differ: 500, 500, 750 ends
// with none at the third. The first value is taken without a comparison, ids that m_timing doesn't
// know are skipped, and with no effect left the answer is none as well. A caller can't tell none
// from a real value that equals it, so it should pass one that no effect has or one that works as
// the fallback.
template <class T, class Get> T KxVynAnimationOptionsDlg::common(T none, Get &&get) const
{
    bool isFirst = true;
    T found = none;
    for (const int id : m_ids) {
        const KEzuEffect *effect = m_timing.find(id);
        if (!effect)
            continue;
        const T own = get(*effect);
        if (!std::exchange(isFirst, false) && !(own == found))
            return none;
        found = own;
    }
    return found;
}

// common reads m_ids and m_timing, so the class has to declare both ahead of m_preset: members are
// set up in that order. m_preset stays null when the effects have different presets, and the pages
// then leave out what depends on one.
KxVynAnimationOptionsDlg::KxVynAnimationOptionsDlg(QWidget *parent)
    : KxStyleDialog(parent)
    , m_ids(animations::selected())
    , m_timing(animations::slide().get())
    , m_preset(common<const EffectCatalogueEntry *>(nullptr, [](const KEzuEffect &effect) { return presetOf(effect); }))
    , m_pages(new QTabWidget(this))
{
    setWindowTitle(m_preset ? m_preset->name : tr("Effect Options"));
    setWndClassName(this, "KxVynAnimationOptionsDlg");
    auto *column = new QVBoxLayout(this);
    column->addWidget(m_pages);
    m_pages->setObjectName(QStringLiteral("tabWidget"));
    const auto add = [this](const QString &name) {
        auto *page = new QWidget;
        m_pages->addTab(page, name);
        return page;
    };
    // setPage and refuse go by the page's index, so the order of these calls matters to them.
    // Building Timing also calls setPace, which switches the boxes of buildPace and expects them
    // to be there already.
    buildEffects(add(tr("Effects")));
    initTiming(add(tr("Timing")));
    const bool areTexts = std::all_of(m_ids.begin(), m_ids.end(), [this](int id) {
        const KEzuEffect *effect = m_timing.find(id);
        return effect && !paragraphsOf(shapeOf(m_timing.slide(), *effect)).empty();
    });
    // all_of is also true for an empty selection, which has no text to group.
    if (areTexts && !m_ids.empty())
        initTextGroup(add(tr("Text Animation")));
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    buttons->setObjectName(QStringLiteral("buttonBox"));
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxVynAnimationOptionsDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    setMinimumWidth(px(360));
}

void KxVynAnimationOptionsDlg::setPage(int page)
{
    m_pages->setCurrentIndex(page);
}

// ---- Effects ----

QCheckBox *KxVynAnimationOptionsDlg::check(const QString &text, int isOn, Setting setting, std::function<void(KEzuEffect &, bool)> write)
{
    auto *box = new KCheckBox(text, this);
    if (isOn < 0)
        box->setCheckState(Qt::PartiallyChecked);
    else
        box->setChecked(isOn);
    // clicked comes from the user, not from setChecked, so the state set above writes nothing. A
    // click on a mixed box moves it on to checked; after that setTristate(false) leaves just on
    // and off. A second click puts a new function under the same setting and so replaces the
    // first.
    connect(box, &QCheckBox::clicked, this, [this, box, setting, write](bool on) {
        box->setTristate(false);
        m_writes[setting] = [write, on](KEzuEffect &effect) { write(effect, on); };
    });
    return box;
}

void KxVynAnimationOptionsDlg::buildEffects(QWidget *page)
{
    auto *column = new QVBoxLayout(page);
    auto *settings = new QGroupBox(tr("Settings"), page);
    settings->setObjectName(QStringLiteral("gbSettings"));
    auto *form = new QFormLayout(settings);
    initSettingsGroup(form);
    column->addWidget(settings);
    settings->setVisible(form->rowCount() > 0);
    auto *enhancements = new QGroupBox(tr("Enhancements"), page);
    enhancements->setObjectName(QStringLiteral("gbEnhancements"));
    form = new QFormLayout(enhancements);
    initSoundList(form);
    initAfterAnimation(form);
    initTextUnit(form);
    column->addWidget(enhancements);
    column->addStretch();
    // One column of labels for both groups.
    int width = 0;
    // Two passes: the first finds the widest label in both groups, the second gives that width to
    // each label. Rows that span the form, such as the check boxes, have no label item and are
    // skipped.
    const QList<QFormLayout *> forms = page->findChildren<QFormLayout *>();
    for (const bool measures : { true, false }) {
        for (const QFormLayout *own : forms) {
            for (int i = 0; i < own->rowCount(); ++i) {
                QWidget *label = own->itemAt(i, QFormLayout::LabelRole) ? own->itemAt(i, QFormLayout::LabelRole)->widget() : nullptr;
                if (label && measures)
                    width = qMax(width, label->sizeHint().width());
                else if (label)
                    label->setMinimumWidth(width);
            }
        }
    }
}

// The two colours have settings of their own in m_writes, so choosing the second doesn't replace
// the first. When the effects differ, the box starts with an empty colour.
void KxVynAnimationOptionsDlg::addColor(QFormLayout *form, const QString &label, Setting setting, int which)
{
    auto *box = new KColorCombobox(this);
    box->setObjectName(which ? QStringLiteral("cmpSecondColor") : QStringLiteral("cmpFirstColor"));
    box->setCurrentColor(common(drawing::Color(), [which](const KEzuEffect &effect) { return effectColor(effect, which); }), false);
    connect(box, &KColorCombobox::currentColorChanged, this, [this, setting, which](const KThemeColorItem &color) {
        m_writes[setting] = [color, which](KEzuEffect &effect) { setEffectColor(&effect, which, color); };
    });
    form->addRow(label, box);
}

void KxVynAnimationOptionsDlg::initSettingsGroup(QFormLayout *form)
{
    if (m_preset && !m_preset->variants.empty()) {
        auto *box = new KComboBox(this);
        box->setObjectName(QStringLiteral("cmpProperty"));
        const int now = common(0, [](const KEzuEffect &effect) { return variantOf(effect); });
        int index = -1;
        for (const EffectCatalogueEntry::Variant &variant : m_preset->variants) {
            if (variant.number == now)
                index = box->count();
            box->addItem(variant.name, variant.number);
        }
        box->setCurrentIndex(index);
        connect(box, QOverload<int>::of(&QComboBox::activated), this, [this, box] {
            const int number = box->currentData().toInt();
            m_writes[Variant] = [number](KEzuEffect &effect) { setVariant(&effect, number); };
        });
        form->addRow(propertyLabel(*m_preset), box);
    }
    // Without a common preset there is no option, so the cases below can use *m_preset without a
    // check.
    const EffectCatalogueEntry::Option option = m_preset ? m_preset->option : EffectCatalogueEntry::NoOption;
    switch (option) {
    case EffectCatalogueEntry::NoOption: break;
    case EffectCatalogueEntry::Color: {
        auto *box = new KColorCombobox(this);
        box->setObjectName(QStringLiteral("cmpProperty"));
        box->setCurrentColor(common(drawing::Color(), [](const KEzuEffect &effect) { return effectColor(effect); }), false);
        connect(box, &KColorCombobox::currentColorChanged, this, [this](const KThemeColorItem &color) {
            m_writes[Option] = [color](KEzuEffect &effect) { setEffectColor(&effect, color); };
        });
        form->addRow(propertyLabel(*m_preset), box);
        break;
    }
    case EffectCatalogueEntry::TwoColors:
        addColor(form, tr("F&irst Color:"), Option, 0);
        addColor(form, tr("Se&cond Color:"), SecondColor, 1);
        break;
    case EffectCatalogueEntry::Font: {
        auto *box = new KFontComboBoxEx(this);
        box->setObjectName(QStringLiteral("cmbFontName"));
        // Selected before the signal is connected; the other way round, opening the dialog could
        // already write a font.
        box->selectFont(common(QString(), [](const KEzuEffect &effect) { return effectFont(effect); }));
        connect(box, &QComboBox::currentTextChanged, this, [this, box] {
            const QString family = box->family();
            m_writes[Option] = [family](KEzuEffect &effect) { setEffectFont(&effect, family); };
        });
        form->addRow(propertyLabel(*m_preset), box);
        break;
    }
    case EffectCatalogueEntry::FontStyle: buildFontStyle(form); break;
    default: buildAmount(form, option);
    }
    if (common(0, [](const KEzuEffect &effect) { return effect.kind(); }) == KEzuEffect::MotionPath) {
        auto *box = new KComboBox(this);
        box->setObjectName(QStringLiteral("cmbMotionPath"));
        box->addItems({ tr("Locked"), tr("Unlocked") });
        // Locked is entry 0 and Unlocked entry 1, so both directions negate: a locked path gives
        // !true = 0, and choosing 0 writes setPathLocked(true).
        box->setCurrentIndex(common(-1, [](const KEzuEffect &effect) { return int(!effect.isPathLocked()); }));
        connect(box, QOverload<int>::of(&QComboBox::activated), this, [this](int index) {
            m_writes[PathLock] = [index](KEzuEffect &effect) { effect.setPathLocked(!index); };
        });
        form->addRow(tr("Pat&h:"), box);
    }
    if (m_preset && common(false, [](const KEzuEffect &effect) { return hasColorMode(effect); }))
        initColorStyle(form);
    buildPace(form);
}

void KxVynAnimationOptionsDlg::buildFontStyle(QFormLayout *form)
{
    auto *row = new QHBoxLayout;
    const auto areAll = [this](bool EffectFontStyle::*part) {
        return common(false, [part](const KEzuEffect &effect) { return effectFontStyle(effect).*part; });
    };
    const EffectFontStyle now { areAll(&EffectFontStyle::isBold), areAll(&EffectFontStyle::isItalic), areAll(&EffectFontStyle::isUnderlined) };
    const auto style = std::make_shared<EffectFontStyle>(now);
    const std::pair<bool EffectFontStyle::*, QString> parts[]
        = { { &EffectFontStyle::isBold, tr("&Bold") }, { &EffectFontStyle::isItalic, tr("&Italic") }, { &EffectFontStyle::isUnderlined, tr("&Underline") } };
    for (const auto &part : parts) {
        const auto member = part.first;
        // The three boxes share the setting Option, so the last one clicked replaces the function
        // of the others. It therefore writes the whole style, which the boxes share through one
        // pointer.
        row->addWidget(check(part.second, now.*member, Option, [style, member](KEzuEffect &effect, bool on) {
            (*style).*member = on;
            setEffectFontStyle(&effect, *style);
        }));
        // Keeps the shared style up to date even for a box whose function is replaced: after Bold
        // and then Italic just the function of Italic runs, and it finds isBold already set by
        // this.
        connect(static_cast<QCheckBox *>(row->itemAt(row->count() - 1)->widget()), &QCheckBox::toggled, this, [style, member](bool on) { (*style).*member = on; });
    }
    auto *label = new QLabel(propertyLabel(*m_preset), this);
    label->setBuddy(row->itemAt(0)->widget());
    form->addRow(label, row);
}

void KxVynAnimationOptionsDlg::buildAmount(QFormLayout *form, EffectCatalogueEntry::Option option)
{
    const bool isAngle = option == EffectCatalogueEntry::Angle, isOpacity = option == EffectCatalogueEntry::Opacity;
    // People choose how much they see through, the effect says how much is left.
    const double now = common(Mixed, [=](const KEzuEffect &effect) { return isOpacity ? 100 - effectAmount(effect, option) : effectAmount(effect, option); });
    constexpr double Most = 9999;
    auto *box = numberBox(this, isAngle ? -Most : 0, isOpacity ? 100 : Most, 2, isAngle ? 90 : 25, now);
    box->setSuffix(isAngle ? QString(QChar(0xB0)) : QStringLiteral("%"));
    connect(box, &KDoubleSpinBoxBase::valueEdited, this, [this, option, isOpacity](double value) {
        // The reverse of what fills the box: an effect with 25 left shows 75, and 60 typed here
        // stores 40.
        m_writes[Option] = [=](KEzuEffect &effect) { setEffectAmount(&effect, option, isOpacity ? 100 - value : value); };
    });
    form->addRow(propertyLabel(*m_preset), box);
    if (option != EffectCatalogueEntry::Size)
        return;
    auto *growth = new KComboBox(this);
    growth->addItems({ tr("Horizontal"), tr("Vertical"), tr("Both") });
    // Growth counts from 1 and the entries from 0. Differing effects give 0 - 1 = -1, which
    // selects nothing.
    growth->setCurrentIndex(common(0, [](const KEzuEffect &effect) { return int(effectGrowth(effect)); }) - 1);
    connect(growth, QOverload<int>::of(&QComboBox::activated), this, [this](int index) {
        m_writes[Growing] = [index](KEzuEffect &effect) { setEffectGrowth(&effect, Growth(index + 1)); };
    });
    form->addRow(tr("Gro&ws:"), growth);
}

/// At once, or one of the ways from one colour to the other.
void KxVynAnimationOptionsDlg::initColorStyle(QFormLayout *form)
{
    auto *box = m_style = new KComboBox(this);
    box->setObjectName(QStringLiteral("cmbStyle"));
    box->addItems({ tr("Instant"), tr("Gradual") });
    // The entries stand in the order of ColorMode, whose value is used as the index. The two
    // rainbow ways are offered for effects with one colour to choose.
    if (m_preset->option == EffectCatalogueEntry::Color)
        box->addItems({ tr("Gradual, Through the Rainbow"), tr("Gradual, Back Through the Rainbow") });
    const int now = common(-1, [](const KEzuEffect &effect) { return int(GetColorMode(effect)); });
    box->setCurrentIndex(now);
    const auto last = std::make_shared<int>(now);
    connect(box, QOverload<int>::of(&QComboBox::activated), this, [this, last](int index) {
        m_writes[Style] = [index](KEzuEffect &effect) { SetColorMode(&effect, ColorMode(index)); };
        // Instant is 0 and the gradual ways are above it. From 1 to 2 the time stays; from 0 to 1,
        // or from the mixed state -1 to any entry, it has to be set anew.
        const int before = std::exchange(*last, index);
        if (before == index || (before > 0 && index > 0))
            return; // it takes as long as before
        setPace(index ? Pace::Speed : Pace::Duration);
        // As the effect will be then, unless somebody chooses something else.
        constexpr double Gradual = 2;
        // The signals are held back because editTextChanged would set m_speedEdited. setPace has
        // to come before this, since LastsOn is in the list only when that is filled for
        // durations.
        const QSignalBlocker quiet(m_speed);
        m_speed->setCurrentIndex(m_speed->findData(index ? Gradual : LastsOn));
        m_speedEdited = before < 0; // some have that style already, with times of their own
        // An instant change spaces the letters by time, usually 500 ms, a gradual one by a share
        // of its length, usually 10 percent; the unit of the delay box changes with the style.
        if (m_letterUnit->currentIndex() > 0)
            setTextUnitDelay(usualDelay(index == 0));
    });
    form->addRow(tr("St&yle:"), box);
}

/// How it begins and ends.
void KxVynAnimationOptionsDlg::buildPace(QFormLayout *form)
{
    const auto areAll = [this](bool (*can)(const KEzuEffect &)) { return common(false, can); };
    // Turns a share of the time into what check expects: the mixed -1 stays -1, 0 gives 0 and 0.5
    // gives 1. Any share above 0 shows as checked, while a click writes exactly 0.5 or 0.
    const auto state = [](double part) { return part < 0 ? -1 : int(part > 0); };
    constexpr double Half = 0.5;
    if (areAll(effectHasSmoothStartEnd)) {
        auto *smooth = new QHBoxLayout;
        smooth->addWidget(m_smooth[0] = check(tr("S&mooth Start"), state(common(-1.0, [](const KEzuEffect &effect) { return effect.acceleration(); })), SmoothStart,
            [](KEzuEffect &effect, bool on) { effect.setAcceleration(on ? Half : 0); }));
        smooth->addWidget(m_smooth[1] = check(tr("Smooth E&nd"), state(common(-1.0, [](const KEzuEffect &effect) { return effect.deceleration(); })), SmoothEnd,
            [](KEzuEffect &effect, bool on) { effect.setDeceleration(on ? Half : 0); }));
        m_smooth[0]->setObjectName(QStringLiteral("cbSmoothStart"));
        m_smooth[1]->setObjectName(QStringLiteral("cbSmoothEnd"));
        form->addRow(smooth);
    }
    if (areAll(effectHasAutoReverse)) {
        form->addRow(m_smooth[2] = check(tr("A&uto-reverse"), common(-1, [](const KEzuEffect &effect) { return int(effect.turnsBack()); }), TurnsBack,
            [](KEzuEffect &effect, bool on) { effect.setTurnsBack(on); }));
        m_smooth[2]->setObjectName(QStringLiteral("cbAutoReverse"));
    }
}

/// The style decides whether there is a speed at all.
void KxVynAnimationOptionsDlg::setPace(Pace pace)
{
    for (QCheckBox *box : m_smooth) {
        if (box)
            box->setEnabled(pace == Pace::Speed);
    }
    if (!m_speed)
        return;
    const bool lasts = pace == Pace::Duration;
    // Read before clear() takes it away. A text that isn't in the new list, such as a typed "7
    // seconds", gives index -1 and comes back through setEditText.
    const QString text = pace == Pace::None ? QString() : m_speed->currentText();
    m_speedLabel->setText(lasts ? tr("Duratio&n:") : tr("Sp&eed:"));
    // Refilling isn't editing: without the blocker readSpeed would take the speed for one typed by
    // the user.
    const QSignalBlocker quiet(m_speed);
    m_speed->clear();
    for (const Choice *choice = std::begin(speeds); choice != std::end(speeds) - (lasts ? 0 : 2); ++choice)
        m_speed->addItem(textOf(*choice), choice->value);
    m_speed->setCurrentIndex(m_speed->findText(text));
    m_speed->setEditText(text);
    m_speed->setEnabled(pace != Pace::None);
    m_repeats->setEnabled(pace == Pace::Speed);
}

void KxVynAnimationOptionsDlg::initSoundList(QFormLayout *form)
{
    KEzuSoundEffect mixed;
    mixed.kind = -1;
    const KEzuSoundEffect now = common(mixed, [this](const KEzuEffect &effect) { return m_timing.soundOf(effect); });
    auto *box = new KComboBox(this);
    box->setObjectName(QStringLiteral("cmbSoundEffect"));
    // Shared, because the lambda below goes on using and extending the list after this method has
    // returned.
    const auto sounds = std::make_shared<SoundListHolder>(selection::presentation());
    for (int i = 0; i < sounds->count(); ++i)
        box->addItem(sounds->name(i));
    box->setCurrentIndex(sounds->find(now));

    auto *volume = new QToolButton(this);
    volume->setObjectName(QStringLiteral("btnEffectVolume"));
    volume->setIcon(style()->standardIcon(QStyle::SP_MediaVolume));
    volume->setToolTip(tr("Volume"));
    volume->setEnabled(box->currentIndex() >= SoundListHolder::FirstSound);
    if (isPlay(m_preset)) { // it is heard itself
        box->setEnabled(false);
        volume->setEnabled(false);
    }
    const auto last = std::make_shared<int>(box->currentIndex());
    browseBeforeChoosing(box);
    connect(box, QOverload<int>::of(&QComboBox::activated), this, [=](int index) {
        KEzuSoundEffect chosen = sounds->sound(index);
        if (index == sounds->otherSound()) {
            // A dialog left without a sound puts the box back to the entry before, held in last.
            // Otherwise add gives the index of the sound, and a count that has grown tells that it
            // is new and needs an entry; box and list have to keep the same indices.
            chosen = askForSound(this);
            if (chosen.kind != KEzuSoundEffect::Plays)
                return box->setCurrentIndex(*last);
            const int before = sounds->count();
            index = sounds->add(chosen);
            if (sounds->count() > before)
                box->insertItem(index, sounds->name(index));
            box->setCurrentIndex(index);
        }
        // Choosing the same entry again changes nothing, so volume and mute stay. Another one
        // starts with the default volume and unmuted, also for effects whose mute differed before.
        if (std::exchange(*last, index) == index)
            return; // with its own volume
        volume->setEnabled(index >= SoundListHolder::FirstSound);
        chosen.volume = KEzuSoundEffect().volume;
        chosen.isMuted = m_keepsMute = false;
        m_chosenSound = std::make_shared<KEzuSoundEffect>(chosen);
    });
    connect(volume, &QToolButton::clicked, this, [=] {
        constexpr double Percent = 100;
        // Until something is chosen the first effect gives the volume, and the mute is asked of
        // the whole selection: if it differs, the popup opens half checked. Left that way,
        // m_keepsMute makes accept read the mute of each effect instead of the one stored here.
        const KEzuSoundEffect sound = m_chosenSound ? *m_chosenSound : m_timing.soundOf(*m_timing.find(m_ids.front()));
        const int isMuted = m_chosenSound && !m_keepsMute ? int(sound.isMuted) : common(-1, [this](const KEzuEffect &effect) { return int(m_timing.soundOf(effect).isMuted); });
        KxVolumeRedressDlg popup(this, qRound(sound.volume * Percent), isMuted < 0 ? Qt::PartiallyChecked : isMuted ? Qt::Checked : Qt::Unchecked);
        if (!popup.exec(volume->mapToGlobal(QPoint(0, volume->height()))))
            return;
        if (!m_chosenSound)
            m_chosenSound = std::make_shared<KEzuSoundEffect>(sound);
        m_chosenSound->volume = popup.volume() / Percent;
        m_chosenSound->isMuted = popup.mute() == Qt::Checked;
        m_keepsMute = popup.mute() == Qt::PartiallyChecked;
    });
    auto *row = new QHBoxLayout;
    row->addWidget(box, 1);
    row->addWidget(volume);
    auto *label = new QLabel(tr("&Sound:"), this);
    label->setBuddy(box);
    form->addRow(label, row);
}

void KxVynAnimationOptionsDlg::initAfterAnimation(QFormLayout *form)
{
    auto *box = new KComboBox(this);
    box->addItems({ tr("Don't Dim"), tr("Dim to a Color"), tr("Hide After Animation"), tr("Hide on Next Mouse Click") });
    box->setObjectName(QStringLiteral("cmpAfterAnimation"));
    const int now = common(-1, [](const KEzuEffect &effect) { return int(effect.afterEffect()); });
    box->setCurrentIndex(now);
    auto *color = new KColorCombobox(this);
    const drawing::Color dim = common(drawing::Color(), [](const KEzuEffect &effect) { return dimColor(effect); });
    // An empty colour shows that effects which dim do so in different ones; for other choices the
    // scheme colour bg2 is ready for a switch to dimming.
    color->setCurrentColor(now == KEzuEffect::Dims ? dim : schemeColor("bg2"), false);
    color->setEnabled(now == KEzuEffect::Dims);
    const auto write = [this, box, color] {
        // The entries stand in the order of AfterEffect. The index can't be -1 here: the box sends
        // activated for a real entry, and the colour is enabled just while the choice is to dim.
        const auto after = KEzuEffect::AfterEffect(box->currentIndex());
        const drawing::Color chosen = color->currentColor();
        color->setEnabled(after == KEzuEffect::Dims);
        // Dimming without a chosen colour happens when the colours differ. Erasing also drops a
        // choice made earlier in this dialog, such as hiding.
        if (after == KEzuEffect::Dims && chosen.isEmpty()) {
            m_writes.erase(After); // each keeps its own
            return;
        }
        m_writes[After] = [after, chosen](KEzuEffect &effect) { setAfterEffect(&effect, after, chosen); };
    };
    connect(box, QOverload<int>::of(&QComboBox::activated), this, write);
    connect(color, &KColorCombobox::currentColorChanged, this, write);
    auto *row = new QHBoxLayout;
    row->addWidget(box, 1);
    row->addWidget(color);
    auto *label = new QLabel(tr("&After animation:"), this);
    label->setBuddy(box);
    form->addRow(label, row);
    // What has gone can't change any more, and nothing dims a video.
    const bool stays = common(false, [this](const KEzuEffect &effect) {
        // One effect that can't is enough to switch the row off, since common falls back to false
        // when the answers differ.
        const drawing::AbstractShape *shape = shapeOf(m_timing.slide(), effect);
        return effect.kind() != KEzuEffect::Exit && shape && !shape->media();
    });
    if (stays)
        return;
    for (QWidget *part : { static_cast<QWidget *>(label), static_cast<QWidget *>(box), static_cast<QWidget *>(color) })
        part->setEnabled(false);
}

/// lasts: the effects don't end by themselves.
TextDelay KxVynAnimationOptionsDlg::usualDelay(bool lasts) const
{
    // A colour style decides by itself; otherwise the effects are asked. If they disagree on the
    // unit, lasts decides, and if on the value, it is 500 ms or a tenth of the length.
    constexpr double HalfASecond = 500, Tenth = 0.1;
    if (m_style)
        return lasts ? TextDelay { true, HalfASecond } : TextDelay { false, Tenth };
    const bool isTime = common(lasts, [](const KEzuEffect &effect) { return usualTextDelay(effect).isTime; });
    return { isTime, common(isTime ? HalfASecond : Tenth, [](const KEzuEffect &effect) { return usualTextDelay(effect).value; }) };
}

void KxVynAnimationOptionsDlg::setTextUnitDelay(const TextDelay &delay)
{
    // The unit goes first, because nameTextDelay and the later conversion in initTextUnit read it.
    // 500 ms shows as 0.5, a share of 0.1 as 10, and a negative value as an empty box.
    m_delayIsTime = delay.isTime;
    m_letterDelay->setSingleStep(delay.isTime ? 0.1 : 1);
    nameTextDelay();
    if (delay.value < 0)
        m_letterDelay->clear();
    else
        m_letterDelay->setValue(delay.isTime ? delay.value / MsPerSecond : delay.value * Percent);
}

void KxVynAnimationOptionsDlg::nameTextDelay()
{
    const bool ofWords = m_letterUnit->currentIndex() == KEzuEffect::ByWord;
    m_delayLabel->setText(m_delayIsTime ? (ofWords ? tr("Seconds &Delayed Between Letters/Words") : tr("Seconds &Delayed Between Letters"))
                                        : (ofWords ? tr("% &delay between letters/words") : tr("% &delay between letters")));
}

void KxVynAnimationOptionsDlg::initTextUnit(QFormLayout *form)
{
    // One effect with letters is enough to offer this; accept leaves Letters out for the others.
    const bool hasText = std::any_of(m_ids.begin(), m_ids.end(), [this](int id) {
        const KEzuEffect *effect = m_timing.find(id);
        return effect && movesText(m_timing.slide(), *effect);
    });
    m_letterUnit = new KComboBox(this);
    m_letterUnit->setObjectName(QStringLiteral("cmbTextUnitEffect"));
    m_letterUnit->addItems({ tr("All at once"), tr("By Letter"), tr("By Word") });
    m_letterUnit->setCurrentIndex(common(-1, [](const KEzuEffect &effect) { return int(effect.textUnit()); }));
    m_letterDelay = new KDoubleSpinBoxBase(this);
    m_letterDelay->setObjectName(QStringLiteral("dsbTextUnitInterval"));
    m_letterDelay->setRange(0, 1024);
    m_delayLabel = new QLabel(this);
    m_delayLabel->setBuddy(m_letterDelay);
    const bool isTime = common(false, [](const KEzuEffect &effect) { return textDelay(effect).isTime; });
    // Effects that come all at once have no delay to show; -1 empties the box, as it does when the
    // delays differ.
    setTextUnitDelay({ isTime, common(-1.0, [](const KEzuEffect &effect) { return effect.textUnit() == KEzuEffect::AllAtOnce ? -1 : textDelay(effect).value; }) });
    const auto write = [this] {
        const auto unit = KEzuEffect::TextUnit(m_letterUnit->currentIndex());
        // Undoes the scaling of setTextUnitDelay: 0.5 / (1 / 1000) = 500 ms, 10 / 100 = 0.1.
        const double value = m_letterDelay->value() / (m_delayIsTime ? 1 / MsPerSecond : Percent);
        m_writes[Letters] = [unit, value](KEzuEffect &effect) {
            setTextUnit(&effect, unit);
            if (unit != KEzuEffect::AllAtOnce)
                setTextDelay(&effect, value);
        };
    };
    // The speed box has the entry LastsOn just while it lists durations, so finding it tells
    // usualDelay that the effects don't end by themselves. That box is made later than this one,
    // with the Timing page.
    connect(m_letterUnit, QOverload<int>::of(&QComboBox::activated), this, [this, write](int unit) {
        // Without a delay all still come at once: so it is where another effect on the text has brought the unit.
        if (unit > 0 && (!m_letterDelay->isEnabled() || m_letterDelay->isCleared() || m_letterDelay->value() <= 0))
            setTextUnitDelay(usualDelay(m_speed && m_speed->findData(LastsOn) >= 0));
        m_letterDelay->setEnabled(unit > 0);
        m_delayLabel->setEnabled(unit > 0);
        nameTextDelay();
        write();
    });
    connect(m_letterDelay, &KDoubleSpinBoxBase::valueEdited, this, write);
    form->addRow(tr("Animate Te&xt:"), m_letterUnit);
    auto *row = new QHBoxLayout;
    row->addWidget(m_letterDelay);
    row->addWidget(m_delayLabel, 1);
    form->addRow(QString(), row);
    m_letterUnit->setEnabled(hasText);
    for (QWidget *part : { static_cast<QWidget *>(m_letterDelay), static_cast<QWidget *>(m_delayLabel) })
        part->setEnabled(hasText && m_letterUnit->currentIndex() > 0);
}

// ---- Timing ----

void KxVynAnimationOptionsDlg::initTiming(QWidget *page)
{
    auto *column = new QVBoxLayout(page);
    auto *form = new QFormLayout;
    column->addLayout(form);

    auto *start = new KComboBox(this);
    start->setObjectName(QStringLiteral("cmbStartAt"));
    // Start counts from 1 and the entries from 0, so the three ways must keep this order.
    // Differing effects give 0 - 1 = -1 and a box without a choice.
    for (const KEzuEffect::Start way : { KEzuEffect::OnClick, KEzuEffect::WithPrevious, KEzuEffect::AfterPrevious })
        start->addItem(startKindIcon(way - KEzuEffect::OnClick), startKindHint(way));
    start->setCurrentIndex(common(0, [](const KEzuEffect &effect) { return int(effect.start()); }) - 1);
    connect(start, QOverload<int>::of(&QComboBox::activated), this, [this](int index) {
        m_writes[Start] = [index](KEzuEffect &effect) { effect.setStart(KEzuEffect::Start(index + 1)); };
    });
    form->addRow(tr("&Start:"), start);

    constexpr double Longest = 32767;
    auto *delay = numberBox(this, 0, Longest, 2, 0.5, common(Mixed, [](const KEzuEffect &effect) { return effect.delay() / MsPerSecond; }));
    delay->setObjectName(QStringLiteral("dsbDelayTime"));
    delay->setSuffix(tr(" seconds"));
    connect(delay, &KDoubleSpinBoxBase::valueEdited, this, [this](double value) {
        m_writes[Delay] = [value](KEzuEffect &effect) { effect.setDelay(value * MsPerSecond); };
    });
    form->addRow(tr("&Delay:"), delay);

    // Makes an editable box that starts on the entry with the value, within 0.001 because these
    // are floating-point numbers. A value without an entry is shown as text: 7 seconds leaves the
    // index at -1 and puts other into the line. NoInsert keeps typed texts out of the list.
    const auto choices = [this](const Choice *begin, const Choice *end, double now, const QString &other) {
        auto *box = new KComboBox(this);
        box->setEditable(true);
        box->setInsertPolicy(QComboBox::NoInsert);
        int index = -1;
        for (const Choice *choice = begin; choice != end; ++choice) {
            if (qAbs(choice->value - now) < 0.001)
                index = box->count();
            box->addItem(textOf(*choice), choice->value);
        }
        box->setCurrentIndex(index);
        if (index < 0)
            box->setEditText(other);
        return box;
    };
    const double seconds = common(Mixed, [](const KEzuEffect &effect) { return secondsOf(effect); });
    m_speed = choices(std::begin(speeds), std::end(speeds), seconds, seconds == Mixed ? QString() : textOfSeconds(seconds));
    m_speed->setObjectName(QStringLiteral("cmbSpeed"));
    m_speedLabel = new QLabel(this);
    m_speedLabel->setBuddy(m_speed);
    form->addRow(m_speedLabel, m_speed);
    const double count = common(Mixed, [](const KEzuEffect &effect) { return effect.repeatCount(); });
    m_repeats = choices(std::begin(repeats), std::end(repeats), count, count == Mixed ? QString() : QLocale().toString(count, 'g', 6));
    m_repeats->setObjectName(QStringLiteral("cmbRepeatCount"));
    // Those that take no time come first, then those with a speed. What differs can still take the same time.
    std::set<Pace> paces;
    bool canRepeat = true;
    // An id without an effect counts as Pace::None. Repeating has to suit the whole selection:
    // each effect needs a speed or a preset for which isPlay holds.
    for (const int id : m_ids) {
        const KEzuEffect *effect = m_timing.find(id);
        const Pace pace = effect ? effectTimingKind(*effect) : Pace::None;
        paces.insert(pace);
        canRepeat &= pace == Pace::Speed || (effect && isPlay(presetOf(*effect)));
    }
    // The set is sorted, so begin() is the lowest pace, and one effect without a time is enough to
    // lock the speed box.
    setPace(paces.empty() ? Pace::None : *paces.begin());
    // Has to follow setPace, which enables this box by the pace alone and would lock out effects
    // that pass isPlay but have no speed.
    m_repeats->setEnabled(canRepeat && !paces.empty());
    if (paces.size() > 1 && !paces.count(Pace::None))
        m_speedLabel->setText(tr("Duratio&n:"));
    // Connected once both boxes are filled, so the flags tell what was edited afterwards.
    // readSpeed and readRepeats write nothing without them.
    connect(m_speed, &QComboBox::editTextChanged, this, [this] { m_speedEdited = true; });
    connect(m_repeats, &QComboBox::editTextChanged, this, [this] { m_repeatsEdited = true; });
    form->addRow(tr("&Repeat:"), m_repeats);
    initTriggers(page);
    column->addStretch();
}

static bool isTextPlace(PlaceholderType type)
{
    return type <= PlaceholderSubtitle || type == PlaceholderObject;
}

/// On masters these only show how slides look.
static bool isPattern(const drawing::AbstractShape *shape)
{
    const VynIndividualShape *place = asPlaceholder(shape);
    return place && (isTextPlace(place->placeholderType()) || isHeaderFooterType(place->placeholderType()));
}

/// In a show there is something of it to click.
static bool canBeClicked(drawing::AbstractShape *shape, bool onMaster)
{
    // isPattern is true just for placeholders, so place isn't null when its type is read. Shapes
    // that aren't text places pass; a text place needs content or a visible format.
    const VynIndividualShape *place = asPlaceholder(shape);
    if (onMaster && isPattern(shape) && place->placeholderType() != PlaceholderObject)
        return false;
    return !place || !isTextPlace(place->placeholderType()) || hasContent(shape) || hasVisibleFormat(shape);
}

void KxVynAnimationOptionsDlg::initTriggers(QWidget *page)
{
    auto *column = static_cast<QVBoxLayout *>(page->layout());
    auto *button = new KLiteButton(tr("&Triggers"), page);
    button->setObjectName(QStringLiteral("btnTriggers"));
    button->setCheckable(true);
    button->setAutoDefault(false);
    column->addWidget(button, 0, Qt::AlignLeft);

    auto *panel = new QWidget(page);
    auto *rows = new QVBoxLayout(panel);
    rows->setContentsMargins(0, 0, 0, 0);
    m_inSequence = new QRadioButton(tr("&Animate as part of click sequence"), panel);
    m_inSequence->setObjectName(QStringLiteral("rbClickAnimateSequence"));
    m_onClickOf = new QRadioButton(tr("Start Effects on &Click of:"), panel);
    m_onClickOf->setObjectName(QStringLiteral("rbStartEffectOnClick"));
    m_trigger = new KComboBox(panel);
    m_trigger->setObjectName(QStringLiteral("cmbAnimateObject"));
    rows->addWidget(m_inSequence);
    auto *row = new QHBoxLayout;
    row->addWidget(m_onClickOf);
    row->addWidget(m_trigger, 1);
    rows->addLayout(row);
    column->addWidget(panel);

    // A trigger of 0 is the slide's own click sequence, a positive number is the id of the shape
    // to click, and -1 says that the effects differ. The radio buttons below follow from these
    // three cases.
    const int now = common(-1, [this](const KEzuEffect &effect) { return int(m_timing.sequences[size_t(m_timing.placeOf(effect.id()).sequence)].trigger); });
    VynShapeTree *shapes = m_timing.slide() ? m_timing.slide()->getShapeTree() : nullptr;
    int index = 0;
    const bool onMaster = m_timing.slide() && !m_timing.slide()->getFollowedSlide();
    for (int i = 0; shapes && i < shapes->childCount(); ++i) {
        drawing::AbstractShape *shape = shapes->childAt(i);
        // The shape that is the trigger now stays in the list even if canBeClicked would refuse
        // it; dropped, it would leave the box on another shape. Both lists grow together, because
        // accept uses the index of the box in m_triggers.
        if (int(shape->id()) == now)
            index = m_trigger->count();
        else if (!canBeClicked(shape, onMaster))
            continue;
        m_trigger->addItem(getEffectTargetDisplayName(shape, { shape->id() }));
        m_triggers.push_back(shape->id());
    }
    m_trigger->setCurrentIndex(index);
    m_trigger->setMinimumWidth(px(140));
    m_trigger->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    // Neither when they differ.
    m_inSequence->setChecked(now == 0);
    m_onClickOf->setChecked(now > 0);
    m_trigger->setEnabled(now > 0);
    const bool movesPattern = m_timing.slide()->isMasterKind() && std::any_of(m_ids.begin(), m_ids.end(), [this](int id) { return isPattern(shapeOf(m_timing.slide(), *m_timing.find(id))); });
    m_onClickOf->setEnabled(m_trigger->count() && (now > 0 || !movesPattern));
    const auto expand = [button, panel](bool on) {
        button->setIcon(KApplication::loadIcon(on ? QStringLiteral("arrawUp") : QStringLiteral("arrawDown")));
        panel->setVisible(on);
    };
    button->setChecked(now > 0);
    expand(now > 0);
    connect(button, &QPushButton::toggled, this, expand);
    connect(m_inSequence, &QRadioButton::clicked, this, [this] {
        m_triggerEdited = true;
        m_trigger->setEnabled(false);
    });
    connect(m_onClickOf, &QRadioButton::clicked, this, [this] {
        m_triggerEdited = true;
        m_trigger->setEnabled(true);
        m_trigger->setFocus();
    });
    connect(m_trigger, QOverload<int>::of(&QComboBox::activated), this, [this] { m_triggerEdited = true; });
}

// ---- Text ----

/// Paragraphs of its text also move with effects that aren't selected.
bool KxVynAnimationOptionsDlg::isMovedByOthers(int id) const
{
    // Another effect counts if it moves paragraphs of the same shape, belongs to a different group
    // and isn't selected. A text that is built as one object is left out. The id has to exist in
    // m_timing.
    const KEzuEffect &own = *m_timing.find(id);
    const auto isOther = [&](const KEzuEffect &effect) {
        return effect.target().shape == own.target().shape && effect.target().firstParagraph >= 0 && effect.group() != own.group()
            && std::find(m_ids.begin(), m_ids.end(), effect.id()) == m_ids.end();
    };
    return textBuild(m_timing, own) != TextBuild::AsOneObject
        && std::any_of(m_timing.sequences.begin(), m_timing.sequences.end(), [&](const KEzuSequence &sequence) {
               return std::any_of(sequence.effects.begin(), sequence.effects.end(), isOther);
           });
}

void KxVynAnimationOptionsDlg::initTextGroup(QWidget *page)
{
    int deepest = 0;
    for (const int id : m_ids) {
        for (const AnimatedParagraph &paragraph : paragraphsOf(shapeOf(m_timing.slide(), *m_timing.find(id))))
            deepest = qMax(deepest, paragraph.level);
    }
    m_build = new KComboBox(this);
    m_build->setObjectName(QStringLiteral("cmbGroupText"));
    const int now = common(-1, [this](const KEzuEffect &effect) { return int(textBuild(m_timing, effect)); });
    // The list reaches as deep as the text's levels, or as deep as the build in use if that is
    // deeper, so that it can be shown; qMin keeps i within builds. The + 1 turns the last index
    // into a count.
    const int count = qMin(int(std::size(builds)), qMax(int(TextBuild::ByParagraph) + deepest, now) + 1);
    // While other effects move its paragraphs, none can move the text as a whole.
    const bool isPartial = std::any_of(m_ids.begin(), m_ids.end(), [this](int id) { return isMovedByOthers(id); });
    // isPartial makes the loop start at 1 and leaves out "As one Object". Index and value then
    // differ by 1, which is why the value travels as item data.
    for (int i = isPartial; i < count; ++i)
        m_build->addItem(tr(builds[i]), i);
    m_build->setCurrentIndex(m_build->findData(now));
    connect(m_build, QOverload<int>::of(&QComboBox::activated), this, [this] { m_buildEdited = true; });
    auto *form = new QFormLayout(page);
    form->addRow(tr("&Group Text:"), m_build);
}

// ---- Done ----

bool KxVynAnimationOptionsDlg::refuse(KComboBox *box)
{
    // The page has to be in front before the box can take the focus. Returning false lets
    // readSpeed and readRepeats pass the refusal on, and accept then keeps the dialog open.
    m_pages->setCurrentIndex(Timing);
    if (box->currentIndex() >= 0)
        box->setEditText(box->itemText(box->currentIndex())); // what was chosen last
    box->setFocus();
    box->lineEdit()->selectAll();
    return false;
}

bool KxVynAnimationOptionsDlg::readSpeed()
{
    // Nothing is written for a box that is untouched, locked or empty, so the effects keep their
    // own speeds.
    if (!m_speedEdited || !m_speed->isEnabled() || m_speed->currentText().isEmpty())
        return true;
    // Entries are found without regard to case, and their values skip the limits, since two of
    // them aren't seconds. A typed "0:05" gives 5; "abc" gives -1 and is refused, as is 216000,
    // the 60 hours that are the first value too long.
    const int index = m_speed->findText(m_speed->currentText(), Qt::MatchFixedString);
    const double seconds = index >= 0 ? m_speed->itemData(index).toDouble() : numberIn(m_speed->currentText());
    constexpr double Least = 0.005, Most = 216000;
    const bool isNamed = index >= 0;
    if (!isNamed && (seconds < Least || seconds >= Most))
        return refuse(m_speed);
    m_writes[Speed] = [seconds](KEzuEffect &effect) { setSeconds(&effect, seconds); };
    return true;
}

bool KxVynAnimationOptionsDlg::readRepeats()
{
    if (!m_repeatsEdited || !m_repeats->isEnabled() || m_repeats->currentText().isEmpty())
        return true;
    const int index = m_repeats->findText(m_repeats->currentText(), Qt::MatchFixedString);
    // Typed counts are rounded: "2.4" gives 2, while "0.4" gives 0 and is refused. An unreadable
    // text gives -1 and meets the same limit.
    const double count = index >= 0 ? m_repeats->itemData(index).toDouble() : qRound(numberIn(m_repeats->currentText()));
    constexpr double Most = 9999;
    if (index < 0 && (count < 1 || count > Most))
        return refuse(m_repeats);
    m_writes[Repeats] = [count](KEzuEffect &effect) { effect.setRepeatCount(count); };
    return true;
}

void KxVynAnimationOptionsDlg::reportUsage() const
{
    static constexpr struct {
        Setting setting;
        int usage;
    } events[] = { { Variant, OptionsDirection }, { PathLock, OptionsPath }, { SmoothStart, OptionsSmooth }, { SmoothEnd, OptionsSmooth + 1 },
        { TurnsBack, OptionsSmooth + 2 }, { Delay, OptionsDelay }, { Speed, OptionsSpeed }, { Repeats, OptionsRepeat } };
    for (const auto &event : events) {
        if (m_writes.count(event.setting))
            postAnimationUsageEvent(event.usage);
    }
    if (m_chosenSound)
        postAnimationUsageEvent(OptionsSound);
    if (m_writes.count(Letters) && m_letterUnit->currentIndex() <= KEzuEffect::ByLetter)
        postAnimationUsageEvent(OptionsText + m_letterUnit->currentIndex());
    const auto start = m_writes.find(Start);
    const KEzuEffect *first = m_timing.find(m_ids.front());
    if (start != m_writes.end() && first) {
        // m_writes holds functions and not values, so the chosen start is read off a copy of the
        // first effect, which leaves m_timing as it was.
        KEzuEffect changed = *first;
        start->second(changed);
        postAnimationUsageEvent(OptionsStart + changed.start() - 1);
    }
    if (m_triggerEdited) {
        postAnimationUsageEvent(OptionsTrigger);
        postAnimationUsageEvent(OptionsTriggerKind + m_onClickOf->isChecked());
    }
    if (m_buildEdited)
        postAnimationUsageEvent(OptionsTextGroup);
}

/// In the order in which they play. What comes with or after an effect that waits for a click goes along with it, or it would
/// begin by itself.
static std::vector<int> withFollowers(const KEzuOperation &timing, const std::vector<int> &chosen)
{
    std::vector<int> ids;
    for (const KEzuSequence &sequence : timing.sequences) {
        // follows lasts until the next effect that waits for a click: with A on click, B with it,
        // C after it and D on click, choosing A gives A, B, C, and choosing B gives B alone. The
        // first effect of a sequence opens a run whatever its start.
        bool follows = false;
        for (const KEzuEffect &effect : sequence.effects) {
            const bool isChosen = std::find(chosen.begin(), chosen.end(), effect.id()) != chosen.end();
            if (&effect == &sequence.effects.front() || effect.start() == KEzuEffect::OnClick)
                follows = isChosen;
            if (follows || isChosen)
                ids.push_back(effect.id());
        }
    }
    return ids;
}

void KxVynAnimationOptionsDlg::accept()
{
    // Reading the boxes puts their functions into m_writes, so it comes before the search for
    // changes. A refused speed ends it at once, and the user is sent to one box at a time.
    if (!readSpeed() || !readRepeats())
        return;
    const bool hasChanged = !m_writes.empty() || m_chosenSound || m_triggerEdited || m_buildEdited;
    const auto speed = m_writes.find(Speed);
    // A copy, changed just for the report, so that it gives the new length where one was chosen.
    // There has to be a selection; showEffectOptions sees to that.
    KEzuEffect first = *m_timing.find(m_ids.front());
    if (speed != m_writes.end())
        speed->second(first);
    postOptionsUsageEvent(secondsOf(first), hasChanged);
    if (!hasChanged)
        return reject();
    reportUsage();
    std::vector<int> chosen = m_ids;
    const HRESULT hr = animations::change([&](KEzuOperation &timing) {
        // A copy that addLevelTemplates can extend, and what it adds gets the settings, too.
        // Trigger and build below go by m_ids, what the user selected.
        std::vector<int> ids = m_ids;
        animations::addLevelTemplates(timing, &ids);
        for (const int id : ids) {
            KEzuEffect *effect = timing.find(id);
            if (!effect)
                continue;
            const bool hasLetters = movesText(timing.slide(), *effect);
            if (hasLetters && m_writes.count(Letters))
                SetTextUnitOnParagraph(&timing, id, KEzuEffect::TextUnit(m_letterUnit->currentIndex()));
            for (const auto &write : m_writes) {
                if (write.first != Letters || hasLetters)
                    write.second(*effect);
            }
            if (m_chosenSound) {
                // A copy for each effect, because the mute may differ from one to the next while
                // the sound and volume are the same.
                KEzuSoundEffect sound = *m_chosenSound;
                sound.isMuted = m_keepsMute ? timing.soundOf(*effect).isMuted : sound.isMuted;
                timing.setSound(*effect, sound);
            }
        }
        // Comes after the settings, since withFollowers reads the starts and these may just have
        // been written. Trigger 0 puts the effects into the click sequence.
        if (m_triggerEdited) {
            const unsigned trigger = m_onClickOf->isChecked() && m_trigger->currentIndex() >= 0 ? m_triggers[size_t(m_trigger->currentIndex())] : 0;
            for (const int id : withFollowers(timing, m_ids))
                timing.setTriggerShape(id, trigger);
        }
        // Last, because applyBuildLevel can take selected effects away: done earlier, the loop
        // above would no longer find them. chosen is filled with the ids it returns, so that the
        // effects now standing for the text are selected afterwards.
        if (m_buildEdited) {
            chosen.clear();
            for (const int id : m_ids) {
                const KEzuEffect *effect = timing.find(id);
                if (!effect || std::find(chosen.begin(), chosen.end(), id) != chosen.end())
                    continue; // it went with another one of its text
                const std::vector<int> made = applyBuildLevel(&timing, id, shapeOf(timing.slide(), *effect), TextBuild(m_build->currentData().toInt()));
                chosen.insert(chosen.end(), made.begin(), made.end());
            }
        }
        return true;
    });
    // A failed change leaves the selection alone; the dialog closes either way.
    if (SUCCEEDED(hr))
        animations::choose(chosen);
    KxStyleDialog::accept();
}

void showEffectOptions(QWidget *parent, int page)
{
    // The dialog relies on a selection that isn't empty: accept and reportUsage take m_ids.front()
    // unchecked.
    if (!animations::canChange() || animations::selected().empty())
        return;
    postAnimationUsageEvent(OptionsShown + page);
    KxVynAnimationOptionsDlg dialog(parent->window());
    dialog.setPage(page);
    runModal(&dialog);
    KEzuDocService::get().repaint();
}

/// A double-click on a mark opens them, too.
void registerEffectOptions()
{
    // The callback finds a window by itself, as its caller gives none: the active one, or else the
    // main window. showEffectOptions uses the parent at once, so without a window nothing opens.
    KEzuDocService::get().openEffectOptions = [] {
        QWidget *window = QApplication::activeWindow();
        if (!window)
            window = KxApplication::currentMainWindow();
        if (window)
            showEffectOptions(window, KxVynAnimationOptionsDlg::Effects);
    };
}
