/*
 * Shows what a click and a mouse over do, one tab for each, and writes back what was changed.
 * dialogObjParamChanged fetches the settings and builds a KActionPage per action, whose read fills
 * the controls; accept has each page write to its setting again. Within a page, m_link holds the
 * destination behind the target list: fillTargets keeps both in step, askForTarget replaces them,
 * and write passes m_link on. read also remembers the program, macro and address it found, so it
 * has to run before write and hasNewAddress, which compare with them.
 */
#include "vyn/ui/dialogs/insert/action_settings_dialog.h"

#include "core/api/enums.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/hyperlink_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/app/widgets/combo_box.h"
#include "core/base/strings.h"
#include "core/drawing/shape.h"
#include "vyn/animation/timing/sound_list.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/macros/macro_store.h"
#include "vyn/automation/shapes/actions/link_rules.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/dialogs/insert/place_pickers.h"
#include "vyn/ui/dialogs/insert/places.h"
#include "vyn/ui/dialogs/media/sound_file.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QGroupBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

#include <tuple>

using oldapi::ZavTriState;
using zbase::tv_stdptr;

namespace {

/// Items of the list that ask for more.
enum Ask { AsksNothing, AsksForSlide, AsksForShow, AsksForAddress, AsksForPresentation, AsksForFile };

// The position here is also the row in the target list: fillTargets adds the items in this order
// and askForTarget looks them up by row. Four rows share OpenLink, so a jump alone doesn't tell
// which one was meant; asks does.
const struct {
    const char *name;
    int jump;
    Ask asks;
} kTargets[] = {
    { QT_TRANSLATE_NOOP("KActionPage", "Next slide"), LinkValue::ToNextSlide, AsksNothing },
    { QT_TRANSLATE_NOOP("KActionPage", "Previous slide"), LinkValue::ToPreviousSlide, AsksNothing },
    { QT_TRANSLATE_NOOP("KActionPage", "First slide"), LinkValue::ToFirstSlide, AsksNothing },
    { QT_TRANSLATE_NOOP("KActionPage", "Last slide"), LinkValue::ToLastSlide, AsksNothing },
    { QT_TRANSLATE_NOOP("KActionPage", "Last slide viewed"), LastSlideViewed, AsksNothing },
    { QT_TRANSLATE_NOOP("KActionPage", "End show"), EndShow, AsksNothing },
    { QT_TRANSLATE_NOOP("KActionPage", "Custom show ..."), CustomShow, AsksForShow },
    { QT_TRANSLATE_NOOP("KActionPage", "Slide..."), OpenLink, AsksForSlide },
    { QT_TRANSLATE_NOOP("KActionPage", "URL..."), OpenLink, AsksForAddress },
    { QT_TRANSLATE_NOOP("KActionPage", "Other Qiv Presentation file..."), OpenLink, AsksForPresentation },
    { QT_TRANSLATE_NOOP("KActionPage", "Other file..."), OpenLink, AsksForFile },
};
// With 11 entries the fixed rows are 0 to 10, and row 11 is the place that the link leads to now.
constexpr int FixedTargets = int(std::size(kTargets));

// These numbers serve both as item data in the sound list and as the type of a SoundEffect, which
// readSound and writeSound compare and put directly. They can't be renumbered on their own.
enum SoundItem { NoSound, StopsSound, OtherSound };
/// Of a sound that the presentation doesn't have yet.
constexpr int FileRole = Qt::UserRole + 1;

ZavTriState triStateOf(bool on) { return on ? ZavTriState(-1) : ZavTriState(0); }

/// Those of the shape's own page come first, by their names alone: they are copied with it. Others have their modules where
/// two are called the same.
QStringList collectMacros(const drawing::AbstractShape *shape)
{
    ISlideBase *page = getSlideBase(shape);
    const QString ownText = page ? macrosOf(page) : QString();
    const QStringList own = macroNames(ownText);
    QStringList whole, names = own;
    for (const MacroSource &source : KMacroStore::instance().sources()) {
        // The page's own macros are in the list already. Its source is recognised by its text, as
        // there is only the shape's page to compare with.
        if (!source.page.isEmpty() && source.text == ownText)
            continue;
        for (const QString &macro : macroNames(source.text))
            whole += source.module() + QLatin1Char('.') + macro;
    }
    const auto shortName = [](const QString &name) { return name.section(QLatin1Char('.'), 1); };
    // Counts each bare name over both lists. With Run on the page, and Module1.Run and
    // Module2.Stop elsewhere, Run counts 2 and Stop 1, so the list reads Run, Module1.Run, Stop.
    QHash<QString, int> counts;
    for (const QString &name : own + whole)
        ++counts[name.contains(QLatin1Char('.')) ? shortName(name) : name];
    for (const QString &name : qAsConst(whole))
        names += counts.value(shortName(name)) == 1 ? shortName(name) : name;
    return names;
}

/// Slides keep their ids when they move and get other titles.
QString nameOfLink(IPresentation *presentation, const LinkValue &link)
{
    // An address outside of the presentation wins over a slide; a place within it follows after #,
    // as in a.pptx#3.
    if (const QString leadsTo = shownAddress(presentation, link.address); !leadsTo.isEmpty())
        return link.place.isEmpty() ? leadsTo : leadsTo + QLatin1Char('#') + link.place;
    int index = -1;
    if (ISlide *slide = slideOfPlace(presentation, link))
        presentation->slides()->indexOf(slide, &index);
    if (index >= 0)
        return slideCaption(presentation, index);
    // No slide was found, so the name comes from the place itself: "258,3,Plan, new" gives "3.
    // Plan, new". The last section takes everything after the second comma, because titles may
    // have commas. With fewer than two commas the place is shown as it is.
    return link.place.count(',') < 2 ? link.place : link.place.section(',', 1, 1) + QStringLiteral(". ") + link.place.section(',', 2);
}

}

// ---- One action

KActionPage::KActionPage(const QString &when, IPresentation *presentation, drawing::AbstractShape *shape)
    : m_presentation(presentation)
    , m_kind(new QButtonGroup(this))
    , m_target(new QComboBox)
    , m_macro(new QComboBox)
    , m_object(new QComboBox)
    , m_sound(new QComboBox)
    , m_program(new QLineEdit)
    , m_plays(new QCheckBox(tr("&Play sound:")))
    , m_highlights(new QCheckBox(tr("Highlight &click")))
    , m_objectAction(shape && shape->hasMedia() ? PlayMedium : RunVerb)
{
    // Object names carry the action, so that the two pages differ: HyperlinkCombo becomes
    // m_clickHyperlinkCombo on one and m_overHyperlinkCombo on the other.
    const auto named = [&](auto *widget, const char *name) {
        widget->setObjectName(QStringLiteral("m_%1%2").arg(when, QLatin1String(name)));
        return widget;
    };
    auto *action = new QGroupBox(when == QLatin1String("click") ? tr("Action on click") : tr("Action on mouse over"));
    auto *rows = new QVBoxLayout(action);
    // The Kind becomes the id of the button in m_kind, so checkedId() can be compared with Kind
    // everywhere else. Fields share the width of the row, while a push button gets no stretch.
    const auto add = [&](Kind kind, const QString &text, const char *name, std::initializer_list<QWidget *> fields) {
        auto *button = named(new QRadioButton(text), name);
        m_kind->addButton(button, kind);
        rows->addWidget(button);
        auto *row = new QHBoxLayout;
        row->setContentsMargins(px(20), 0, 0, 0);
        for (QWidget *field : fields)
            row->addWidget(field, qobject_cast<QPushButton *>(field) ? 0 : 1);
        rows->addLayout(row);
    };
    auto *browse = named(new QPushButton(tr("&Browse...")), "BrowseBtn");
    add(Nothing, tr("&None"), "NoneRadio", {});
    add(GoesTo, tr("&Hyperlink to:"), "HyperlinkRadio", { named(m_target, "HyperlinkCombo") });
    add(RunsProgram, tr("&Run program"), "RunProgramRadio", { named(m_program, "RunProgramLine"), browse });
    add(RunsMacro, tr("Run %1 &macro").arg(QLatin1String("JS")), "RunMacroRadio", { named(m_macro, "RunMacroCombo") });
    add(StartsObject, tr("Object &action"), "ObjectRadio", { named(m_object, "ObjectCombo") });
    auto *column = new QVBoxLayout(this);
    column->addWidget(action);
    column->addWidget(named(m_plays, "SoundChk"));
    column->addWidget(named(m_sound, "SoundCombo"));
    column->addWidget(m_highlights);
    column->addStretch();

    m_target->setMaxVisibleItems(FixedTargets);
    m_target->setMinimumWidth(px(309));
    m_macro->addItems(collectMacros(shape));
    const bool isMedium = m_objectAction == PlayMedium;
    if (isMedium || (shape && shape->isOleObjectShape()))
        m_object->addItem(isMedium ? tr("Play") : tr("Open"));
    // The list has one item for a medium or an OLE object and none for anything else, which
    // switches this choice off.
    m_kind->button(StartsObject)->setEnabled(m_object->count());
    // A medium has its own sound, and a click plays it.
    m_kind->button(RunsMacro)->setEnabled(m_macro->count() && !isMedium);
    for (QWidget *widget : std::initializer_list<QWidget *> { m_kind->button(GoesTo), m_kind->button(RunsProgram), m_plays })
        widget->setEnabled(!isMedium);

    const SoundListHolder sounds(presentation);
    for (int i = 0; i < sounds.count(); ++i) {
        // Sounds that can be played carry their name as data, the other rows a number of
        // SoundItem; the cap at 2 gives the row for other sounds OtherSound, however far down it
        // stands. writeSound later tells the two sorts apart by the type of the data.
        const bool isPlayed = i >= SoundListHolder::FirstSound && i != sounds.otherSound();
        m_sound->addItem(sounds.name(i), isPlayed ? QVariant(sounds.name(i)) : QVariant(std::min<int>(i, OtherSound)));
    }

    // toggled also comes when read checks a button, so the fields follow then, too. The focus
    // moves on clicked signals only, which come after toggled: by then the field is enabled and
    // can take it.
    for (QAbstractButton *button : m_kind->buttons())
        connect(button, &QAbstractButton::toggled, this, &KActionPage::refresh);
    connect(m_plays, &QCheckBox::toggled, this, &KActionPage::refresh);
    // Whoever chooses what happens goes on with the field for it.
    connect(m_kind, &QButtonGroup::idClicked, this, [this](int kind) {
        if (QWidget *field = fieldOf(kind))
            field->setFocus();
    });
    connect(m_plays, &QCheckBox::clicked, m_sound, [this](bool on) {
        if (on)
            m_sound->setFocus();
    });
    browseBeforeChoosing(m_target);
    browseBeforeChoosing(m_sound);
    // activated comes only from people's choices, not from setCurrentIndex. So fillTargets and
    // askForSound can select rows without asking again, and choosing the same row twice asks
    // twice.
    connect(m_target, QOverload<int>::of(&QComboBox::activated), this, &KActionPage::askForTarget);
    connect(m_sound, QOverload<int>::of(&QComboBox::activated), this, &KActionPage::askForSound);
    connect(browse, &QPushButton::clicked, this, [this] {
        const QString file = askForFile(window(), tr("Please Choose a Program to Launch"), { tr("All Files (*)") });
        if (!file.isEmpty())
            m_program->setText(file);
    });
    // refresh() knows one field per kind and not this button, so it follows its radio button by
    // itself. The first state is set by hand, as toggled reports changes only.
    browse->setEnabled(false);
    connect(m_kind->button(RunsProgram), &QAbstractButton::toggled, browse, &QWidget::setEnabled);
}

// The order must be that of Kind. The index isn't checked: checkedId() of a group with nothing
// checked is -1 and must not get here.
QWidget *KActionPage::fieldOf(int kind) const
{
    QWidget *const fields[] = { nullptr, m_target, m_program, m_macro, m_object };
    return fields[kind];
}

void KActionPage::refresh()
{
    for (const int kind : { GoesTo, RunsProgram, RunsMacro, StartsObject })
        fieldOf(kind)->setEnabled(m_kind->checkedId() == kind);
    m_sound->setEnabled(m_plays->isChecked());
}

// Highlighting alone doesn't count. Asked right after read, to choose the tab that the dialog
// opens with.
bool KActionPage::isEmpty() const
{
    return m_kind->checkedId() == Nothing && !m_plays->isChecked();
}

/// The list; below it the place that it leads to now, where that has a name of its own.
void KActionPage::fillTargets(const LinkValue &link, const QString &name)
{
    m_link = link;
    m_target->clear();
    for (const auto &target : kTargets)
        m_target->addItem(tr(target.name));
    // A name that was just picked comes first, then the name of the show, then that of the linked
    // slide or address. Other jumps, such as the next slide, have no name of their own and are
    // found among the fixed rows below.
    const QString own = !name.isEmpty() ? name : link.jump == CustomShow ? link.show : link.jump == OpenLink ? nameOfLink(m_presentation, link) : QString();
    if (!own.isEmpty()) {
        m_target->addItem(own);
        m_target->setCurrentIndex(FixedTargets);
        return;
    }
    // Rows that ask for something are passed over: without a name there is nothing to show for
    // them. What isn't found falls back to row 0, the next slide.
    const auto *known = std::find_if(std::begin(kTargets), std::end(kTargets), [&](const auto &target) { return target.jump == link.jump && !target.asks; });
    m_target->setCurrentIndex(known == std::end(kTargets) ? 0 : int(known - kTargets));
    // Keeps m_link equal to the row on show. Otherwise OK after choosing the hyperlink without
    // touching the list would write another jump than the one people see.
    m_link.jump = kTargets[m_target->currentIndex()].jump;
}

void KActionPage::askForTarget(int index)
{
    // The last row is the present place; choosing it again changes nothing.
    if (index >= FixedTargets)
        return;
    const auto &target = kTargets[index];
    // Filled in separately from m_link, so that a cancelled picker can't spoil the link in use.
    LinkValue link;
    QString name;
    link.jump = target.jump;
    bool isChosen = target.asks == AsksNothing;
    switch (target.asks) {
    case AsksNothing: break;
    case AsksForSlide: {
        int now = -1;
        if (ISlide *slide = m_link.jump == OpenLink ? slideOfPlace(m_presentation, m_link) : nullptr)
            m_presentation->slides()->indexOf(slide, &now);
        // Slides are counted from 0 in the collection and from 1 in the picker: index 3 opens on
        // slide 4, and -1, when the link leads to no slide, becomes 0. The result goes back by one
        // below.
        KxVynLinkToSlidesDlg picker(m_presentation, now + 1, this);
        isChosen = runModal(&picker) == QDialog::Accepted;
        link.place = placeOfSlide(m_presentation, picker.selectedSlideNumber() - 1);
        name = link.place.section(',', 2);
        break;
    }
    case AsksForShow: {
        KxVynLinkToCustomShowsDlg picker(m_presentation, this);
        picker.selectShow(m_link.show);
        picker.setShowAndReturn(m_link.returns);
        isChosen = runModal(&picker) == QDialog::Accepted;
        link.show = picker.selectedShowName();
        link.returns = picker.isShowAndReturn();
        break;
    }
    case AsksForAddress: {
        const QString shown = m_link.jump == OpenLink && !m_link.address.isEmpty() ? nameOfLink(m_presentation, m_link) : QString();
        QString typed = shown;
        // OK on an unchanged text is no choice. What is shown may be worded differently from the
        // stored address and must not replace it.
        isChosen = KxInputBoxDlg::getText(this, tr("Hyperlink To URL"), tr("&URL"), &typed) && typed != shown;
        std::tie(link.address, link.place) = KxHyperlinkDlg::addressAndPlace(typed);
        // Text that leaves no address after the split is dropped as well, and the old link stays.
        isChosen = isChosen && !link.address.isEmpty();
        link.isChosen = isChosen;
        break;
    }
    case AsksForPresentation:
    case AsksForFile:
        link.address = askForFile(window(), target.asks == AsksForFile ? tr("Hyperlink to Other File") : tr("Hyperlink to Other Qiv Presentation Files"),
            { target.asks == AsksForFile ? tr("All Files (*)")
                                         : tr("All Presentations") + QStringLiteral(" (*.pptx *.pptm *.ppsx *.ppsm *.potx *.potm *.ppt *.pps *.pot *.vyd *.odp)") });
        isChosen = !link.address.isEmpty();
        link.isChosen = isChosen;
        break;
    }
    // The list already stands on the row that asked, such as "Slide...", so it is filled again in
    // either case: with the new link, or with the former one after a cancel.
    fillTargets(isChosen ? link : LinkValue(m_link), isChosen ? name : QString());
}

void KActionPage::askForSound(int index)
{
    // Only the row for other sounds opens the file dialog; the data, not the row number,
    // identifies it.
    if (m_sound->itemData(index) != QVariant(int(OtherSound)))
        return;
    const QString file = askForFile(window(), tr("Add Sound"), { tr("Sound Files (*.wav)") });
    // A cancelled dialog or a refused file selects the first row, whatever was chosen before.
    if (file.isEmpty() || !CheckSoundFile(window(), file))
        return m_sound->setCurrentIndex(0);
    // The new file goes right behind the row that stops sounds. Its path is kept under FileRole,
    // too, since the ordinary data of a sound is a string as well and would pass for a name.
    const int place = m_sound->findData(StopsSound) + 1;
    m_sound->insertItem(place, QFileInfo(file).fileName(), file);
    m_sound->setItemData(place, file, FileRole);
    m_sound->setCurrentIndex(place);
}

void KActionPage::read(vynoldapi::ActionSetting *setting)
{
    const LinkValue link = linkOf(setting);
    zbase::tv_bstr run;
    ZavTriState highlights = triStateOf(false);
    setting->get_Run(run.put());
    setting->get_AnimateAction(&highlights);
    // Everything that isn't named here counts as a link, and values below NoAction count as none.
    const Kind kind = link.jump <= NoAction ? Nothing
        : link.jump == RunProgram           ? RunsProgram
        : link.jump == RunMacro             ? RunsMacro
        : link.jump == RunVerb || link.jump == PlayMedium ? StartsObject
                                            : GoesTo;
    // The list is filled for other kinds, too, with an empty link: m_link then never holds a jump
    // like RunProgram, and the hyperlink is ready if people change over to it.
    fillTargets(kind == GoesTo ? link : LinkValue());
    if (kind == RunsProgram)
        m_program->setText(shownAddress(m_presentation, run.toQString()));
    if (kind == RunsMacro) {
        // Files keep macros that only other programs know.
        if (m_macro->findText(run.toQString()) < 0)
            m_macro->addItem(run.toQString());
        m_macro->setCurrentText(run.toQString());
    }
    // Read back from the field, because a program's path may be shown differently from how it is
    // stored. Only then does an untouched field compare equal in write.
    m_runBefore = kind == RunsProgram ? m_program->text() : kind == RunsMacro ? m_macro->currentText() : QString();
    // The constructor may have switched this kind off, for example macros where none are known.
    // What the setting already has must remain available after trying another choice.
    m_kind->button(kind)->setEnabled(true);
    m_kind->button(kind)->setChecked(true);
    m_highlights->setChecked(highlights != triStateOf(false));
    readSound(setting);
    refresh();
    // Has to come last: address() depends on the checked button, the program field and m_link.
    m_addressBefore = address();
}

// Empty for targets within the presentation, such as the next slide or a custom show, and for
// macros and objects.
QString KActionPage::address() const
{
    const int kind = m_kind->checkedId();
    return kind == RunsProgram ? m_program->text() : kind == GoesTo && m_link.jump == OpenLink ? m_link.address : QString();
}

// Only the action goes; a sound stays ticked. The group is exclusive, so checking this button
// releases the other one.
void KActionPage::goNowhere() { m_kind->button(Nothing)->setChecked(true); }

void KActionPage::readSound(vynoldapi::ActionSetting *setting)
{
    tv_stdptr<vynoldapi::SoundEffect> effect;
    int32_t type = NoSound;
    zbase::tv_bstr name;
    if (SUCCEEDED(setting->get_SoundEffect(effect.put()))) {
        effect->get_Type(&type);
        effect->get_Name(name.put());
    }
    m_plays->setChecked(type != NoSound);
    const BuiltInSound *known = findBuiltInSound(name.toQString());
    // Built-in sounds are looked up by the name from their table, others by the name that is
    // stored, and the remaining types by number, as the constructor put them into the list.
    const QVariant data = type == OtherSound ? QVariant(known ? known->name.text() : name.toQString()) : QVariant(type);
    // A sound that isn't in the list gives -1, which would leave the box without a row; it shows
    // the first one instead.
    m_sound->setCurrentIndex(qMax(0, m_sound->findData(data)));
}

HRESULT KActionPage::write(vynoldapi::ActionSetting *setting)
{
    const QString program = m_program->text().trimmed();
    int kind = m_kind->checkedId();
    // A program without a path, or with blanks alone, is treated like no action.
    if (kind == RunsProgram && program.isEmpty())
        kind = Nothing;
    int32_t before = NoAction;
    // Where a branch below finds nothing to change, this result stands, so a setting that can't be
    // read ends the method before highlight and sound.
    HRESULT hr = setting->get_Action(&before);
    switch (kind) {
    case Nothing:
        hr = before > NoAction ? setting->put_Action(NoAction) : S_OK;
        break;
    case RunsProgram:
    case RunsMacro: {
        const int action = kind == RunsMacro ? RunMacro : RunProgram;
        if (before == action && (kind == RunsMacro ? m_macro->currentText() : m_program->text()) == m_runBefore) // a look makes nothing people's own
            break;
        if (kind == RunsProgram)
            Gate::allowLink(Asker::of(KVApplication::getInstance()->activePresentation()), program); // people choose it themselves
        // The action is set before the name of what it runs.
        hr = setting->put_Action(action);
        setting->put_Run(zbase::tv_bstr(kind == RunsMacro ? m_macro->currentText() : nameOfOwnLink(program)).get());
        break;
    }
    case StartsObject:
        // Put only when the action is new, so a verb that the setting already has isn't
        // overwritten by the one for opening.
        if (before != m_objectAction)
            hr = setting->put_Action(m_objectAction);
        if (before != m_objectAction && m_objectAction == RunVerb)
            setting->put_ActionVerb(zbase::tv_bstr(tr("&Open")).get());
        break;
    // Links aren't compared with the earlier state here; m_link is handed over as fillTargets left
    // it.
    default: hr = setLink(setting, m_link);
    }
    if (FAILED(hr))
        return hr;
    ZavTriState highlights = triStateOf(false);
    setting->get_AnimateAction(&highlights);
    // Compared as on or off, so any state other than 0 counts as on and isn't rewritten while the
    // box stays ticked.
    if ((highlights != triStateOf(false)) != m_highlights->isChecked())
        setting->put_AnimateAction(triStateOf(m_highlights->isChecked()));
    return writeSound(setting);
}

HRESULT KActionPage::writeSound(vynoldapi::ActionSetting *setting)
{
    tv_stdptr<vynoldapi::SoundEffect> effect;
    int32_t type = NoSound;
    zbase::tv_bstr before;
    // Without a sound effect there is nothing to write, and the action that was just written still
    // counts as a success.
    if (FAILED(setting->get_SoundEffect(effect.put())))
        return S_OK;
    effect->get_Type(&type);
    effect->get_Name(before.put());
    const QVariant sound = m_plays->isChecked() ? m_sound->currentData() : QVariant(int(NoSound));
    const QString file = m_plays->isChecked() ? m_sound->currentData(FileRole).toString() : QString();
    // Files come first, because their data is a string and would be put as a name below. After
    // that a number is a type and a string the name of a sound.
    if (!file.isEmpty())
        return effect->ImportFromFile(zbase::tv_bstr(file).get());
    if (sound.type() == QVariant::Int)
        return sound.toInt() != type ? effect->put_Type(sound.toInt()) : S_OK;
    // The same name again is left alone: with type OtherSound and "Chime" before, choosing "Chime"
    // writes nothing.
    return type == OtherSound && before.toQString() == sound.toString() ? S_OK : effect->put_Name(zbase::tv_bstr(sound.toString()).get());
}

// ---- The dialog

KxVynActionSettingsDlg::KxVynActionSettingsDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_tabs(new QTabWidget)
{
    setWindowTitle(tr("Action Settings"));
    setWndClassName(this, "KxVynActionSettingsDlg");
    registerPageControl(m_tabs);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_tabs);
    layout->addWidget(buttons);
    // Once set, it stays. It is also set when the dialog itself opens with the second tab.
    connect(m_tabs, &QTabWidget::currentChanged, this, [this](int tab) { m_hasShownOver |= tab == 1; });
    connect(buttons, &QDialogButtonBox::accepted, this, &KxVynActionSettingsDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &KxVynActionSettingsDlg::reject);
}

void KxVynActionSettingsDlg::dialogObjParamChanged()
{
    m_settings = zbase::queryInterface<vynoldapi::ActionSettings>(objParam());
    // Pages are built once; a later call renews m_settings but keeps what has been entered.
    if (!m_settings || m_tabs->count())
        return;
    const std::pair<QString, QString> names[] = { { QStringLiteral("click"), tr("Mouse Click") }, { QStringLiteral("over"), tr("Mouse Over") } };
    // While text is being edited the action belongs to the text, so the pages get no shape and
    // offer no object action.
    drawing::AbstractShape *shape = selection::editedText() ? nullptr : selection::singleShape();
    bool isEmpty[2] = { true, true };
    for (int i = 0; i < 2; ++i) {
        tv_stdptr<vynoldapi::ActionSetting> setting;
        // Items are counted from 1: click is 1, mouse over is 2. A setting that can't be had gets
        // no page and counts as empty.
        if (FAILED(m_settings->Item(i + 1, setting.put())))
            continue;
        auto *page = new KActionPage(names[i].first, selection::presentation(), shape);
        page->read(setting.get());
        isEmpty[i] = page->isEmpty();
        m_tabs->addTab(page, names[i].second);
    }
    // The bool is the index: tab 1 opens only when the click does nothing and the mouse over does
    // something.
    m_tabs->setCurrentIndex(isEmpty[0] && !isEmpty[1]);
}

void KxVynActionSettingsDlg::accept()
{
    // Other programs go where the second one leads, also on a click. Whoever changes the first alone may not know of it.
    auto *click = static_cast<KActionPage *>(m_tabs->widget(0)), *over = static_cast<KActionPage *>(m_tabs->widget(1));
    // Has to precede the loop, which writes what the pages hold then. If the click gets a new file
    // while the unseen mouse over still has an address, the latter goes; a click left as it was
    // changes nothing there.
    if (click && over && !m_hasShownOver && click->hasNewAddress() && !over->address().isEmpty())
        over->goNowhere();
    for (int i = 0; i < m_tabs->count(); ++i) {
        tv_stdptr<vynoldapi::ActionSetting> setting;
        if (SUCCEEDED(m_settings->Item(i + 1, setting.put())))
            static_cast<KActionPage *>(m_tabs->widget(i))->write(setting.get());
    }
    KxShellDialog::accept();
}
