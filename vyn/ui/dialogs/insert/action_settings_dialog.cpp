#include "vyn/ui/dialogs/insert/action_settings_dialog.h"

#include "core/api/enums.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/hyperlink_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/base/strings.h"
#include "vyn/animation/timing/sound_list.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/automation/presentation/script_application.h"
#include "vyn/automation/shapes/actions/link_rules.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/ui/dialogs/insert/places.h"
#include "vyn/ui/dialogs/media/sound_file.h"
#include "vyn/ui/dialogs/insert/slide_preview.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QInputDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

using oldapi::ZavTriState;
using zbase::tv_stdptr;

namespace {

/// Items of the list that ask for more.
enum Ask { AsksNothing, AsksForSlide, AsksForShow, AsksForAddress, AsksForPresentation, AsksForFile };

const struct {
    const char *name;
    int jump;
    Ask asks;
} kTargets[] = {
    { QT_TRANSLATE_NOOP("KActionPage", "Next Slide"), LinkValue::ToNextSlide, AsksNothing },
    { QT_TRANSLATE_NOOP("KActionPage", "Previous Slide"), LinkValue::ToPreviousSlide, AsksNothing },
    { QT_TRANSLATE_NOOP("KActionPage", "First Slide"), LinkValue::ToFirstSlide, AsksNothing },
    { QT_TRANSLATE_NOOP("KActionPage", "Last Slide"), LinkValue::ToLastSlide, AsksNothing },
    { QT_TRANSLATE_NOOP("KActionPage", "Last Slide Viewed"), LastSlideViewed, AsksNothing },
    { QT_TRANSLATE_NOOP("KActionPage", "End Show"), EndShow, AsksNothing },
    { QT_TRANSLATE_NOOP("KActionPage", "Custom Show..."), CustomShow, AsksForShow },
    { QT_TRANSLATE_NOOP("KActionPage", "Slide..."), OpenLink, AsksForSlide },
    { QT_TRANSLATE_NOOP("KActionPage", "Web Address..."), OpenLink, AsksForAddress },
    { QT_TRANSLATE_NOOP("KActionPage", "Other Presentation..."), OpenLink, AsksForPresentation },
    { QT_TRANSLATE_NOOP("KActionPage", "Other File..."), OpenLink, AsksForFile },
};

enum SoundItem { NoSound, StopsSound, OtherSound };

/// Of the presentation, then of the user.
QStringList knownMacros()
{
    auto *application = dynamic_cast<ScriptApplication *>(KVApplication::getInstance());
    QStringList names;
    for (const MacroSource &source : application ? application->macros().sources() : QVector<MacroSource>())
        names += KMacroStore::macros(source.text);
    names.removeDuplicates();
    return names;
}

ZavTriState triStateOf(bool on) { return on ? ZavTriState(-1) : ZavTriState(0); }

}

// ---- One action

KActionPage::KActionPage(IPresentation *presentation, QWidget *parent)
    : QWidget(parent)
    , m_presentation(presentation)
    , m_kind(new QButtonGroup(this))
    , m_target(new QComboBox)
    , m_macro(new QComboBox)
    , m_sound(new QComboBox)
    , m_program(new QLineEdit)
    , m_returns(new QCheckBox(tr("Show and re&turn")))
    , m_plays(new QCheckBox(tr("&Play sound:")))
    , m_highlights(new QCheckBox(tr("Highlight &click")))
{
    const std::pair<Kind, const char *> kinds[]
        = { { Nothing, QT_TR_NOOP("&None") }, { GoesTo, QT_TR_NOOP("&Hyperlink to:") }, { RunsProgram, QT_TR_NOOP("&Run program:") }, { RunsMacro, QT_TR_NOOP("Run &macro:") } };
    auto *grid = new QGridLayout(this);
    grid->setColumnMinimumWidth(0, fontMetrics().height());
    grid->setColumnStretch(1, 1);
    int row = 0;
    auto *browse = new QPushButton(tr("&Browse..."));
    for (const auto &[kind, name] : kinds) {
        auto *button = new QRadioButton(tr(name));
        m_kind->addButton(button, kind);
        grid->addWidget(button, row++, 0, 1, 3);
        if (kind == GoesTo) {
            grid->addWidget(m_target, row++, 1, 1, 2);
            grid->addWidget(m_returns, row++, 1, 1, 2);
        }
        if (kind == RunsProgram) {
            grid->addWidget(m_program, row, 1);
            grid->addWidget(browse, row++, 2);
        }
        if (kind == RunsMacro) {
            m_macro->addItems(knownMacros());
            button->setEnabled(m_macro->count() > 0);
            grid->addWidget(m_macro, row++, 1, 1, 2);
        }
    }
    grid->setRowMinimumHeight(row++, fontMetrics().height());
    grid->addWidget(m_plays, row++, 0, 1, 3);
    grid->addWidget(m_sound, row++, 1, 1, 2);
    grid->addWidget(m_highlights, row++, 0, 1, 3);
    grid->setRowStretch(row, 1);

    const SoundListHolder sounds(presentation);
    for (int i = 0; i < sounds.count(); ++i) {
        const bool isPlayed = i >= SoundListHolder::FirstSound && i != sounds.otherSound();
        m_sound->addItem(sounds.name(i), isPlayed ? QVariant(sounds.name(i)) : QVariant(std::min<int>(i, OtherSound)));
    }

    for (QAbstractButton *button : m_kind->buttons())
        connect(button, &QAbstractButton::toggled, this, &KActionPage::refresh);
    connect(m_plays, &QCheckBox::toggled, this, &KActionPage::refresh);
    connect(m_target, QOverload<int>::of(&QComboBox::activated), this, &KActionPage::askForTarget);
    connect(m_sound, QOverload<int>::of(&QComboBox::activated), this, &KActionPage::askForSound);
    connect(browse, &QPushButton::clicked, this, [this] {
        const QString file = askForFile(window(), tr("Select a Program to Run"), { tr("All Files (*)") });
        if (!file.isEmpty()) {
            m_program->setText(file);
            m_kind->button(RunsProgram)->setChecked(true);
        }
    });
}

void KActionPage::refresh()
{
    m_target->setEnabled(m_kind->checkedId() == GoesTo);
    // Else the whole show ends with the custom one.
    m_returns->setVisible(m_link.jump == CustomShow);
    m_returns->setEnabled(m_target->isEnabled());
    m_program->setEnabled(m_kind->checkedId() == RunsProgram);
    m_macro->setEnabled(m_kind->checkedId() == RunsMacro);
    m_sound->setEnabled(m_plays->isChecked());
}

/// The list, with the place that it leads to now as an item of its own.
void KActionPage::fillTargets(const LinkValue &link)
{
    m_link = link;
    m_target->clear();
    for (const auto &target : kTargets)
        m_target->addItem(tr(target.name));
    const QString own = link.jump == CustomShow ? link.show
        : link.jump != OpenLink                ? QString()
        : link.address.isEmpty()               ? link.place.section(',', 2)
        : link.place.isEmpty()                 ? link.address
                                               : link.address + '#' + link.place;
    int current = 0;
    if (!own.isEmpty()) {
        m_target->insertItem(0, own);
    } else {
        for (size_t i = 0; i < std::size(kTargets); ++i) {
            if (kTargets[i].jump == link.jump && !kTargets[i].asks)
                current = int(i);
        }
        m_link.jump = kTargets[current].jump;
    }
    m_target->setCurrentIndex(current);
    m_lastTarget = current;
    m_returns->setChecked(m_link.returns);
    refresh();
}

void KActionPage::askForTarget(int index)
{
    const int extra = m_target->count() - int(std::size(kTargets));
    if (index < extra)
        return;
    const auto &target = kTargets[index - extra];
    LinkValue link;
    link.jump = target.jump;
    bool isChosen = target.asks == AsksNothing;
    QStringList names;
    switch (target.asks) {
    case AsksNothing: break;
    case AsksForSlide: {
        const int slide = askForSlide(this, tr("Hyperlink to Slide"), m_presentation);
        isChosen = slide >= 0;
        if (isChosen)
            link.place = placeOfSlide(m_presentation, slide);
        break;
    }
    case AsksForShow:
        names = customShows(m_presentation);
        if (names.isEmpty())
            zMessageBox(window(), tr("There is no custom show yet. Make one on the Slide Show tab."), {}, BoxInformation);
        else
            link.show = QInputDialog::getItem(this, tr("Link to Custom Show"), tr("&Custom shows:"), names, 0, false, &isChosen);
        link.returns = true;
        break;
    case AsksForAddress: {
        const QString typed
            = QInputDialog::getText(this, tr("Hyperlink to Web Address"), tr("&Address:"), QLineEdit::Normal, QStringLiteral("https://"), &isChosen);
        link.address = KxHyperlinkDlg::completeAddress(typed);
        isChosen = isChosen && !link.address.isEmpty() && link.address != QLatin1String("https://");
        break;
    }
    case AsksForPresentation:
    case AsksForFile:
        link.address = askForFile(window(), target.asks == AsksForFile ? tr("Hyperlink to Other File") : tr("Hyperlink to Other Presentation"),
            { target.asks == AsksForFile ? tr("All Files (*)") : tr("Presentations (*.pptx *.pptm *.ppsx *.ppsm *.potx *.potm)") });
        isChosen = !link.address.isEmpty();
        break;
    }
    if (isChosen)
        fillTargets(link);
    else
        m_target->setCurrentIndex(m_lastTarget);
}

void KActionPage::askForSound(int index)
{
    if (m_sound->itemData(index) != QVariant(int(OtherSound)))
        return;
    const QString file = askForFile(window(), tr("Add Sound"), { tr("Sound Files (*.wav)") });
    if (file.isEmpty() || !CheckSoundFile(window(), file))
        return m_sound->setCurrentIndex(0);
    m_soundFile = file;
    m_sound->insertItem(0, QFileInfo(file).fileName(), file);
    m_sound->setCurrentIndex(0);
}

void KActionPage::read(vynoldapi::ActionSetting *setting)
{
    int32_t action = 0, soundType = 0;
    ZavTriState highlights = triStateOf(false), returns = triStateOf(false);
    zbase::tv_bstr address, place, show, program, sound;
    tv_stdptr<vynoldapi::Hyperlink> link;
    tv_stdptr<vynoldapi::SoundEffect> effect;
    setting->get_Action(&action);
    setting->get_AnimateAction(&highlights);
    setting->get_ShowAndReturn(&returns);
    setting->get_SlideShowName(show.put());
    setting->get_Run(program.put());
    if (SUCCEEDED(setting->get_Hyperlink(link.put()))) {
        link->get_Address(address.put());
        link->get_SubAddress(place.put());
    }
    LinkValue value;
    value.jump = std::max(action, 0);
    value.address = address.toQString();
    value.place = place.toQString();
    value.show = show.toQString();
    value.returns = returns != triStateOf(false);
    fillTargets(value);
    if (action == RunMacro) {
        // It stays, even where nobody knows this macro.
        if (m_macro->findText(program.toQString()) < 0)
            m_macro->addItem(program.toQString());
        m_macro->setCurrentText(program.toQString());
        m_kind->button(RunsMacro)->setEnabled(true);
    } else {
        m_program->setText(program.toQString());
    }
    m_kind->button(action <= NoAction ? Nothing : action == RunProgram ? RunsProgram : action == RunMacro ? RunsMacro : GoesTo)->setChecked(true);
    m_highlights->setChecked(highlights != triStateOf(false));
    if (SUCCEEDED(setting->get_SoundEffect(effect.put()))) {
        effect->get_Type(&soundType);
        effect->get_Name(sound.put());
    }
    m_plays->setChecked(soundType != NoSound);
    if (soundType == StopsSound) {
        m_sound->setCurrentIndex(m_sound->findData(StopsSound));
    } else if (soundType) {
        const BuiltInSound *known = findBuiltInSound(sound.toQString());
        int index = m_sound->findData(known ? known->name.text() : sound.toQString());
        if (index < 0) { // one that the presentation holds: written again by its name
            m_sound->insertItem(0, sound.toQString(), sound.toQString());
            index = 0;
        }
        m_sound->setCurrentIndex(index);
    }
    refresh();
}

bool KActionPage::check()
{
    if (m_kind->checkedId() != RunsProgram || !m_program->text().trimmed().isEmpty())
        return true;
    zMessageBox(window(), tr("Choose the program that is to run, or another action."), {}, BoxInformation);
    m_program->setFocus();
    return false;
}

HRESULT KActionPage::write(vynoldapi::ActionSetting *setting)
{
    const int kind = m_kind->checkedId();
    HRESULT hr = S_OK;
    if (kind == RunsProgram) {
        hr = setting->put_Action(RunProgram);
        setting->put_Run(zbase::tv_bstr(m_program->text().trimmed()).get());
    } else if (kind == RunsMacro) {
        hr = setting->put_Action(RunMacro);
        setting->put_Run(zbase::tv_bstr(m_macro->currentText()).get());
    } else if (kind == Nothing) {
        int32_t before = 0;
        setting->get_Action(&before);
        hr = before > NoAction ? setting->put_Action(NoAction) : S_OK;
    } else {
        tv_stdptr<vynoldapi::Hyperlink> link;
        if (m_link.jump == CustomShow)
            setting->put_SlideShowName(zbase::tv_bstr(m_link.show).get());
        hr = setting->put_Action(m_link.jump);
        if (m_link.jump == CustomShow)
            setting->put_ShowAndReturn(triStateOf(m_returns->isChecked()));
        if (m_link.jump == OpenLink && SUCCEEDED(setting->get_Hyperlink(link.put()))) {
            link->put_Address(zbase::tv_bstr(m_link.address).get());
            link->put_SubAddress(zbase::tv_bstr(m_link.place).get());
        }
    }
    if (FAILED(hr))
        return hr;
    ZavTriState highlights = triStateOf(false);
    setting->get_AnimateAction(&highlights);
    if ((highlights != triStateOf(false)) != m_highlights->isChecked())
        setting->put_AnimateAction(triStateOf(m_highlights->isChecked()));
    tv_stdptr<vynoldapi::SoundEffect> effect;
    int32_t soundType = NoSound;
    if (FAILED(setting->get_SoundEffect(effect.put())))
        return S_OK;
    effect->get_Type(&soundType);
    const QVariant sound = m_plays->isChecked() ? m_sound->currentData() : QVariant(int(NoSound));
    if (sound.type() == QVariant::Int)
        return sound.toInt() != soundType ? effect->put_Type(sound.toInt()) : S_OK;
    zbase::tv_bstr before;
    effect->get_Name(before.put());
    if (soundType == OtherSound && before.toQString() == sound.toString())
        return S_OK;
    return sound.toString() == m_soundFile ? effect->ImportFromFile(zbase::tv_bstr(m_soundFile).get())
                                           : effect->put_Name(zbase::tv_bstr(sound.toString()).get());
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
    connect(buttons, &QDialogButtonBox::accepted, this, &KxVynActionSettingsDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &KxVynActionSettingsDlg::reject);
}

void KxVynActionSettingsDlg::dialogObjParamChanged()
{
    m_settings = zbase::queryInterface<vynoldapi::ActionSettings>(objParam());
    if (!m_settings || m_tabs->count())
        return;
    const QString names[] = { tr("Mouse Click"), tr("Mouse Over") };
    for (int i = 0; i < 2; ++i) {
        tv_stdptr<vynoldapi::ActionSetting> setting;
        if (FAILED(m_settings->Item(i + 1, setting.put())))
            continue;
        auto *page = new KActionPage(selection::presentation());
        page->read(setting.get());
        m_tabs->addTab(page, names[i]);
    }
}

void KxVynActionSettingsDlg::accept()
{
    for (int i = 0; i < m_tabs->count(); ++i) {
        if (!static_cast<KActionPage *>(m_tabs->widget(i))->check())
            return m_tabs->setCurrentIndex(i);
    }
    for (int i = 0; i < m_tabs->count(); ++i) {
        tv_stdptr<vynoldapi::ActionSetting> setting;
        if (SUCCEEDED(m_settings->Item(i + 1, setting.put())))
            static_cast<KActionPage *>(m_tabs->widget(i))->write(setting.get());
    }
    KxShellDialog::accept();
}
