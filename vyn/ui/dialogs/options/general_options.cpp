// What people see, how they edit, who they are.
#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/style/chosen_mode.h"
#include "core/app/style/style.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/widgets/widgets.h"
#include "core/app/window/main_window.h"
#include "core/base/strings.h"
#include "core/layer/command_ids.h"
#include "core/runtime/locale.h"
#include "core/runtime/name_list.h"
#include "core/runtime/product.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"
#include "vyn/api/interfaces/application_info.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/services/options.h"
#include "vyn/application/services/start_choice.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/ui/dialogs/options/folder_field.h"
#include "vyn/ui/dialogs/options/options_page.h"
#include "vyn/ui/dialogs/options/shortcuts_dialog.h"
#include "vyn/ui/dialogs/proofing/font_substitution.h"

#include <QButtonGroup>
#include <QFileInfo>
#include <QFormLayout>
#include <QSpinBox>

namespace {

KVApplication *program()
{
    return KVApplication::getInstance();
}

// Makes one exclusive radio button per entry and uses the entry's number as its id, so checkedId()
// later gives the value to store without a table. The layout must already sit in a widget when
// this is called, because parentWidget() of a loose layout is null. That is why callers hand it to
// group()->addLayout() first.
QButtonGroup *choice(QBoxLayout *place, const QVector<QPair<int, QString>> &entries)
{
    auto *group = new QButtonGroup(place->parentWidget());
    for (const auto &[id, text] : entries) {
        auto *button = new QRadioButton(text, place->parentWidget());
        group->addButton(button, id);
        place->addWidget(button);
    }
    return group;
}

// An id that no button has leaves the group as it was. Checking one button unchecks the others,
// since the group is exclusive.
void check(QButtonGroup *group, int id)
{
    if (QAbstractButton *button = group->button(id))
        button->setChecked(true);
}

// The section name is the same under RootVyn and RootCommon; each call below picks the root, and
// reading and writing must pick the same one.
constexpr const WCHAR *OwnSettings = u"Application Settings";

// ---- View ----

class ViewOptions final : public OptionsPage {
public:
    // Boxes come in two kinds. Rows given to addRows() name their Setting and need no code of
    // their own in load() or apply() here. Boxes from addCheck() are kept in members, and both
    // methods have to handle them by hand, so a new one needs a line in each.
    ViewOptions()
    {
        addGroup(tr("Show"), "groupBox_show");
        m_panes = addCheck("cbbtn_task", tr("Start&up task window"));
        addRows({ { "cbbtn_previewShow", "Enable &live preview", Setting::EnableLivePreview } });
        m_layouts = addCheck("cbbtn_layout", tr("Slide &layout task pane while insert new slides"));
        addRows({ { "cbbtn_status", "Status &bar", Setting::ShowStatusBar, OptionRow::NeedsWindow },
            { "cbbtn_v_ruler", "&Vertical ruler", Setting::ShowRulerVertical, OptionRow::NeedsWindow },
            { "cbbtn_selminitool", "Show Mini Toolbar on selection (&D)", Setting::ShowSelectionMiniToolBar, OptionRow::NeedsWindow },
            { "cbbtn_rightminitool", "Show Mini Toolbar on rig&ht click", Setting::ShowRightClickMiniToolBar, OptionRow::NeedsWindow } });
        m_classic = addCheck("cbEnableClassicMenu", tr("Ribbon Classic Menu (&Z)"));
        auto *look = new QFormLayout;
        m_look = new KComboBoxEx;
        m_look->setObjectName(QStringLiteral("appearance"));
        // The order has to follow the numbers of KAppSkin::Mode: load() uses the mode as an index
        // and apply() casts the index back.
        m_look->addItems({ tr("System"), tr("Light"), tr("Dark") });
        look->addRow(tr("Appearance:"), m_look);
        group()->addLayout(look);

        addGroup(tr("Fonts"));
        m_missing = addCheck("fontMissCbbtn", tr("Reminder when font is &missing"));
        m_substitution = new QPushButton(tr("F&ont Substitution..."));
        group()->addWidget(m_substitution, 0, Qt::AlignLeft);
        // The presentation is looked up at the click, so the dialog gets the one that is active
        // then, not the one from when the page was built. load() disables the button while there
        // is none.
        connect(m_substitution, &QPushButton::clicked, this,
            [] { runDialog(KxFontSubstitutionDlg::Id, static_cast<IKPresentationInfo *>(program()->activePresentation())); });

        addGroup(tr("Thumbnail and outline position"), "groupBox_position");
        auto *sides = new QHBoxLayout;
        group()->addLayout(sides);
        // The ids are the positions themselves, so apply() can pass checkedId() straight on.
        m_side = choice(sides, { { IKThumbnailWindow::BeforeSlide, tr("Le&ft of slide") }, { IKThumbnailWindow::AfterSlide, tr("&Right of slide") } });
        sides->addStretch();

        addGroup(tr("Slide show"), "groupBox_slideshow");
        addRows({ { "cbbtn_ink", "Prompt to &keep ink when exiting", Setting::SlideShowPromptToKeepAnnotation, OptionRow::NeedsWindow },
            { "cbbtn_menu", "Show menu on right mouse click(&P)", Setting::SlideShowRightClickMemu, OptionRow::NeedsWindow },
            { "cbbtn_black_end", "&End with black slide", Setting::SlideShowBlackSlideEnd, OptionRow::NeedsWindow },
            { "cbbtn_show_toolbar", "&Show Toolbar", Setting::SlideShowToolBar, OptionRow::NeedsWindow } });

        addGroup(tr("Ribbon options"), "groupBox_ribbon");
        m_folds = addCheck("cbbtn_hideRibbonWithTab", tr("Double click t&ab to hide ribbon"));
    }
    void load() override
    {
        OptionsPage::load();
        // Starts at 0, so the box is unchecked if the call writes nothing.
        BOOL showsLayouts = 0;
        program()->options()->get_ShowLayoutTaskpaneWhenInsertSlide(&showsLayouts);
        m_layouts->setChecked(showsLayouts);
        // The parent of the first side button is the widget that holds both, so one call covers
        // the pair. These settings need an active window. Without one they are still shown, and
        // apply() writes back what was loaded here.
        for (QWidget *ofWindows : std::initializer_list<QWidget *> { m_layouts, m_folds, m_side->buttons().first()->parentWidget() })
            ofWindows->setEnabled(program()->activeWindow());
        // Any number but 0 counts as on, while apply() stores only 2 or 0. A stored 1, for
        // example, shows as checked and becomes 2 with the next OK.
        m_panes->setChecked(program()->settings()->number(Setting::ShowStartUpTaskPane));
        m_look->setCurrentIndex(int(KAppSkin::instance()->mode()));
        // There is no file button without a main window that has a header bar. apply() goes by
        // this enabled state before it uses the button.
        m_classic->setEnabled(fileButton());
        m_classic->setChecked(fileButton() && fileButton()->isAllowClassicMenu());
        m_missing->setChecked(_zav_RegQueryValueI(RootVyn, OwnSettings, u"FontMissRemind", 1));
        m_substitution->setEnabled(program()->activePresentation());
        // Whatever isn't AfterSlide is shown as BeforeSlide, so one of the two is checked and
        // checkedId() in apply() isn't -1.
        check(m_side, program()->getThumbnailAndOutlinePos() == IKThumbnailWindow::AfterSlide ? IKThumbnailWindow::AfterSlide : IKThumbnailWindow::BeforeSlide);
        m_folds->setChecked(_zav_RegQueryValueI(RootCommon, OwnSettings, u"HideRibbonWithTab", 0));
    }
    // Several old values are needed to tell what changed, so each is read before the line that
    // overwrites it. The base class comes first because the event below reads a setting that
    // belongs to one of its rows.
    void apply() override
    {
        constexpr int AlwaysAtStart = 2;
        OptionsPage::apply();
        // The event goes out with each apply() in this product version, whether or not the box was
        // changed, and its command name tells which state was chosen.
        if (zrt::product::versionID() == 1) {
            const bool showsBar = program()->settings()->number(Setting::SlideShowToolBar);
            ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("command_click"),
                { { "component", "vyn" }, { "command", showsBar ? "VynPlayToolbarShow" : "VynPlayToolbarHide" }, { "type", "3" } });
        }
        program()->options()->put_ShowLayoutTaskpaneWhenInsertSlide(m_layouts->isChecked());
        // True only when the box goes from off to on, so it has to be worked out before the next
        // line stores the new value. With 0 stored and the box checked it is true; with 2 stored
        // it is false and the panes stay as they are.
        const bool showsPanes = m_panes->isChecked() && !program()->settings()->number(Setting::ShowStartUpTaskPane);
        program()->settings()->SetValue(Setting::ShowStartUpTaskPane, m_panes->isChecked() ? AlwaysAtStart : 0);
        program()->setThumbnailAndOutlinePos(m_side->checkedId());
        _zav_RegSetValueI(RootVyn, OwnSettings, u"FontMissRemind", m_missing->isChecked());
        // The value from before this dialog, read ahead of the write. Only a change from on to off
        // may unfold the ribbon further down.
        const bool folded = _zav_RegQueryValueI(RootCommon, OwnSettings, u"HideRibbonWithTab", 0);
        _zav_RegSetValueI(RootCommon, OwnSettings, u"HideRibbonWithTab", m_folds->isChecked());
        // Null when no main window is there. The settings above are stored all the same; only the
        // changes to what is on screen are skipped.
        const KxMainWindow *window = KxApplication::currentMainWindow();
        if (showsPanes && window && window->taskpaneContainer() && !window->taskpaneContainer()->isVisible())
            runCommand(CommandCall::here(CmdTaskPane)); // whoever wants it at the start wants it now
        KRbTabWidget *ribbon = window ? window->headerBar() : nullptr;
        // A ribbon that is folded while the option was off already stays folded, because then
        // nothing about the double click has changed.
        if (folded && !m_folds->isChecked() && ribbon && ribbon->subTabBar()->status() == KRbSubTabBar::Folded)
            ribbon->subTabBar()->setStatus(KRbSubTabBar::Open, true); // a double click no longer brings it back
        chooseSkinMode(KAppSkin::Mode(m_look->currentIndex()));
        if (m_classic->isEnabled())
            fileButton()->setAllowClassicMenu(m_classic->isChecked());
    }

private:
    // Null when there is no main window or it has no header bar. It is asked for anew each time,
    // since the current main window can change between calls.
    static KRbTabFileButton *fileButton()
    {
        const KxMainWindow *window = KxApplication::currentMainWindow();
        return window && window->headerBar() ? window->headerBar()->fileButton() : nullptr;
    }

    QCheckBox *m_panes, *m_layouts, *m_missing, *m_folds, *m_classic;
    KComboBoxEx *m_look;
    QPushButton *m_substitution;
    QButtonGroup *m_side;
};

// ---- Edit ----

class EditOptions final : public OptionsPage {
public:
    EditOptions()
    {
        // The spin box lets nobody go past its own range, so the real limits can't be set there if
        // a wrong number is to be explained. With this range a typed 500 stays 500, and
        // findFaults() refuses it with a message.
        constexpr int Any = 100000; // what can't be is told when people are done
        addGroup(tr("Editing options"));
        auto *row = new QHBoxLayout;
        auto *label = new QLabel(tr("Max U&ndo/Redo:"));
        m_steps = new KxHexSpinBox;
        m_steps->setObjectName(QStringLiteral("spxMaxUndoStep"));
        m_steps->setRange(0, Any);
        label->setBuddy(m_steps);
        row->addWidget(label);
        row->addWidget(m_steps);
        row->addWidget(new QLabel(tr("Steps(Need restart program)")));
        row->addStretch();
        group()->addLayout(row);

        addGroup(tr("Apply when typing"));
        addRows({ { "cbbtn_adjust_title", "&Adjust title text by placeholder automatically", Setting::AutoFitTitleText },
            { "cbbtn_adjust_normal", "Adj&ust normal text by placeholder automatically", Setting::AutoFitBodyText },
            { "cbbtn_set_indent", "Set left and first-indent with &tab and shift+tab", Setting::TabIndentKey } });
        addGroup(tr("Apply when working"));
        // One box stands for all the settings in kObjects, which may differ from each other;
        // load() and apply() deal with that.
        m_layout = addCheck("cbbtn_auto_layolut", tr("Apply Auto&Layout to new objects."));
        addGroup(tr("Image Size and Quality"));
        // Inverted because the setting says that the compression dialog is shown, while the text
        // promises the opposite. The box is checked when the setting is off.
        addRows({ { "cbbtnIsShowPicCompressDlg", "Default &insert images of original size", Setting::IsShowPicCompressDlg, OptionRow::Inverted | OptionRow::NeedsWindow } });
    }
    void load() override
    {
        OptionsPage::load();
        m_steps->setValue(program()->settings()->number(Setting::MaxUndoStep));
        // Counts how many of the five are on. 0 gives an unchecked box and 5 a checked one;
        // anything between, such as 2, gives a half checked one.
        const auto on = std::count_if(std::begin(kObjects), std::end(kObjects), [](Setting::Id id) { return program()->settings()->number(id); });
        // The third state is allowed only where the settings differ. People can then click their
        // way back to leaving them alone, while settings that agree get a plain on and off box.
        // Setting it each time also takes the third state away again when a later load() finds
        // them agreeing.
        m_layout->setTristate(on && on < int(std::size(kObjects)));
        m_layout->setCheckState(m_layout->isTristate() ? Qt::PartiallyChecked : on ? Qt::Checked : Qt::Unchecked);
    }
    void findFaults(IDlgError &errors) override
    {
        constexpr int Least = 3, Most = 150;
        // The dialog asks again with every OK, so the message from the last try has to go first,
        // or a number that has been put right would still count as wrong.
        errors.removeError(m_steps);
        // Both limits are allowed: 3 and 150 pass, 2 and 151 don't.
        if (m_steps->value() < Least || m_steps->value() > Most)
            errors.addError(m_steps, tr("Max Undo/Redo steps must be between %1 and %2.").arg(Least).arg(Most));
    }
    void apply() override
    {
        OptionsPage::apply();
        program()->settings()->SetValue(Setting::MaxUndoStep, m_steps->value());
        // Half checked: some objects do, some don't, and nobody touched it.
        for (const Setting::Id id : kObjects) {
            // isChecked() is true for a half checked box too, so without this test all five
            // settings would be switched on by an OK that never touched the box.
            if (m_layout->checkState() != Qt::PartiallyChecked)
                program()->settings()->SetValue(id, m_layout->isChecked());
        }
    }

private:
    // load() counts over this list and apply() writes over it, so another kind of object only has
    // to be added here.
    static constexpr Setting::Id kObjects[] = { Setting::PictureAutoLayout, Setting::TableAutoLayout, Setting::MediaClipAutoLayout, Setting::ChartAutoLayout,
        Setting::OrgChartAutoLayout };
    QSpinBox *m_steps;
    QCheckBox *m_layout;
};

// ---- General and Save ----

QString read(HRESULT (KVOptions::*get)(BSTR *))
{
    // The member pointer chooses which getter of the options runs, so the name and the initials
    // share this one way from BSTR to QString.
    zbase::tv_bstr text;
    (program()->options()->*get)(text.put());
    return text.toQString();
}

// Most of this page is about the whole program, but the fonts group is about one presentation, the
// one chosen in m_documents. That list keeps the full path as the data of each entry, and chosen()
// turns it back into the presentation.
class GeneralOptions final : public OptionsPage {
public:
    GeneralOptions()
    {
        addGroup(tr("General options"));
        auto *units = new QFormLayout;
        m_unit = new KComboBoxEx;
        m_unit->setObjectName(QStringLiteral("cbxMeasurementUnits"));
        // The order is that of the unit numbers: load() takes measurementUnit() as the index and
        // apply() stores the index, so Points is 3.
        m_unit->addItems({ tr("Inches"), tr("Centimeters"), tr("Millimeters"), tr("Points") });
        units->addRow(tr("&Measurement units:"), m_unit);
        group()->addLayout(units);

        addGroup(tr("User Information"));
        auto *person = new QFormLayout;
        m_name = new QLineEdit;
        m_name->setObjectName(QStringLiteral("edit_name"));
        // Holds for setText() as well as for typing: a longer stored name is shown, and stored
        // again, as its first 52 characters.
        m_name->setMaxLength(52);
        m_initials = new QLineEdit;
        m_initials->setObjectName(QStringLiteral("edit_intial"));
        m_initials->setMaxLength(9);
        person->addRow(tr("&Name:"), m_name);
        person->addRow(tr("Initia&ls:"), m_initials);
        group()->addLayout(person);

        addGroup(tr("Save options"));
        auto *saving = new QFormLayout;
        m_format = new KComboBoxEx;
        m_format->setObjectName(QStringLiteral("cmb_save_as"));
        // By the numbers of the setting.
        m_format->addItem(tr("Qiv Presentation File"), 1);
        m_format->addItem(tr("PowerPoint Presentation"), 2);
        m_format->addItem(tr("PowerPoint Presentation 97-2003"), 3);
        // These two are offered only where formatOfSetting() really gives the format for the
        // number. Their numbers are far from their place in the list, which is why the box is read
        // by data and not by index.
        constexpr int Document = 44, Template = 45;
        if (formatOfSetting(Document) == FormatUop3)
            m_format->addItem(tr("Chinese Office Document Format 3.0(*.uop3)"), Document);
        if (formatOfSetting(Template) == FormatUopt3)
            m_format->addItem(tr("Chinese Office Template Format 3.0(*.uopt3)"), Template);
        saving->addRow(tr("Save &presentation files as:"), m_format);
        group()->addLayout(saving);
        m_folder = new KFolderField("edit_file", tr("&Default file location:"));
        group()->addWidget(m_folder);

        addGroup(tr("Preserve &fidelity when sharing this document:"), "gbEmbFonts");
        m_documents = new KComboBoxEx;
        m_documents->setObjectName(QStringLiteral("cbDocList"));
        group()->addWidget(m_documents);
        m_embeds = addCheck("cbEmbFonts", tr("Embed fon&ts in the file"));
        // No button group is needed here: radio buttons with the same parent exclude each other,
        // and these two end up in the same group box.
        m_used = new QRadioButton(tr("Embed &only the characters used in the document (best for reducing file size)"));
        m_used->setObjectName(QStringLiteral("rbEmbSubset"));
        m_whole = new QRadioButton(tr("Embed all &characters (best for editing by other people)"));
        m_whole->setObjectName(QStringLiteral("rbEmbEntire"));
        auto *parts = new QVBoxLayout;
        // Set in from the left, since the two choices mean something only while the box above is
        // checked.
        parts->setContentsMargins(px(20), 0, 0, 0);
        parts->addWidget(m_used);
        parts->addWidget(m_whole);
        group()->addLayout(parts);
        addRows({ { "cbSaveEmbRemind", "Remind &Me When Save", Setting::SaveEmbedFontsRemind } });

        addGroup(tr("Start with"), "gbStartWith");
        auto *starts = new QHBoxLayout;
        group()->addLayout(starts);
        // The ids 0 and 1 stand for false and true of start::isBlank(), so the two convert into
        // each other in load() and apply().
        m_start = choice(starts, { { 0, tr("Start pa&ge") }, { 1, tr("New Doc&ument") } });
        starts->addStretch();

        addGroup(tr("Shortcuts"), "gbShortcut");
        auto *keys = new QPushButton(tr("&Shortcuts"));
        auto *own = new QHBoxLayout;
        own->addWidget(new QLabel(tr("Custom Shortcuts:")));
        own->addWidget(keys);
        own->addStretch();
        group()->addLayout(own);
        connect(keys, &QPushButton::clicked, this, [] { runDialog(KxCustomShortCutDlg::Id, nullptr); });
        // From here on each change of the list, also those made by load() while it fills it, shows
        // the flags of the presentation now chosen.
        connect(m_documents, qOverload<int>(&QComboBox::currentIndexChanged), this, &GeneralOptions::loadEmbFontsOption);
        for (QRadioButton *part : { m_used, m_whole })
            connect(m_embeds, &QCheckBox::toggled, part, &QWidget::setEnabled);
    }
    void load() override
    {
        OptionsPage::load();
        IKSettings *settings = program()->settings();
        m_unit->setCurrentIndex(zrt::locale::measurementUnit());
        m_name->setText(read(&KVOptions::get_UserName));
        m_initials->setText(read(&KVOptions::get_UserDetail));
        // findData() gives -1 for a number that isn't offered, for instance 44 where that format
        // was left out. The first entry is shown then, and apply() stores its number.
        m_format->setCurrentIndex(qMax(0, m_format->findData(settings->number(Setting::SaveFilesAs))));
        m_folder->edit()->setText(settings->text(Setting::DefaultFileLocation));
        check(m_start, start::isBlank());
        // The one in front is the first.
        m_documents->clear();
        // Tells whether there was a presentation, not whether it was added, because the loop below
        // uses the answer to find the end. The search by path keeps the active one, which is put
        // in first, from being listed a second time.
        const auto add = [this](KVPresentation *presentation) {
            if (presentation && m_documents->findData(presentation->fullPath()) < 0)
                m_documents->addItem(QFileInfo(presentation->fullPath()).fileName(), presentation->fullPath());
            return presentation != nullptr;
        };
        add(program()->activePresentation());
        // All the work is in the condition; the loop ends at the first index without a
        // presentation.
        for (uint32_t i = 0; add(program()->presentations()->presentationAt(i)); ++i) { }
        // With nothing open the whole group is disabled, and m_embeds with it, which is what makes
        // apply() leave the fonts alone.
        m_documents->parentWidget()->setEnabled(m_documents->count());
        // Called outright because the list sends no signal when it was empty and stays empty.
        loadEmbFontsOption();
    }
    void findFaults(IDlgError &errors) override { m_folder->findFaults(errors, tr("The path or name of \"%1\" is invalid. Please check that the path and file name are correct.")); }
    void apply() override
    {
        OptionsPage::apply();
        KVOptions *options = program()->options();
        options->put_MeasurementUnit(m_unit->currentIndex());
        options->put_UserName(zbase::tv_bstr(m_name->text()).get());
        options->put_UserDetail(zbase::tv_bstr(m_initials->text()).get());
        program()->settings()->SetValue(Setting::SaveFilesAs, m_format->currentData().toInt());
        program()->settings()->setText(Setting::DefaultFileLocation, m_folder->edit()->text());
        // Compared before setBlank() changes the answer, so the event goes out only when the
        // choice is a new one.
        if (start::isBlank() != bool(m_start->checkedId()))
            ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("set_homepage_option"), { { "set_default", QString::number(m_start->checkedId()) } });
        start::setBlank(m_start->checkedId());
        KVPresentation *presentation = chosen();
        IPresentation *document = presentation ? presentation->model() : nullptr;
        // What belongs to the program is stored by now, and the rest is for the chosen
        // presentation alone. m_embeds is disabled when that one can't be edited.
        if (!document || !m_embeds->isEnabled())
            return;
        // Both flags are compared so that an OK that changed neither doesn't mark the presentation
        // as edited.
        const bool isSame = bool(document->embedFonts()) == m_embeds->isChecked() && bool(document->embedUsedCharactersOnly()) == m_used->isChecked();
        if (isSame)
            return;
        document->setEmbedFonts(m_embeds->isChecked());
        document->setEmbedUsedCharactersOnly(m_used->isChecked());
        presentation->documentEdited(false);
        // Asked for only when fonts are to be embedded. The message informs and takes nothing
        // back: the flags are already set.
        const QStringList missing = m_embeds->isChecked() ? presentation->missingFonts() : QStringList();
        if (!missing.isEmpty())
            program()->showMessageBox(withNames(tr("These fonts are not on this computer, so the file cannot hold them: %1"), {}, { nameList(missing) }), BoxInformation);
    }

private:
    /// New presentations have a name, but no file.
    KVPresentation *chosen() const
    {
        // Goes through the open presentations anew on each call instead of keeping a pointer, so
        // one that was closed in the meantime simply isn't found and the result is null.
        for (uint32_t i = 0; KVPresentation *presentation = program()->presentations()->presentationAt(i); ++i) {
            if (presentation->fullPath() == m_documents->currentData().toString())
                return presentation;
        }
        return nullptr;
    }
    // Runs on load() and whenever another presentation is chosen. It overwrites the three controls
    // with that presentation's flags, so changes made for the one before are dropped: only the
    // presentation chosen at OK is written.
    void loadEmbFontsOption()
    {
        KVPresentation *presentation = chosen();
        IPresentation *document = presentation ? presentation->model() : nullptr;
        m_embeds->setEnabled(document && static_cast<KPresentation *>(document)->canEdit());
        // Without a document the box is unchecked and the smaller choice is marked, so one of the
        // two radio buttons is checked in every case.
        m_embeds->setChecked(document && document->embedFonts());
        (document && !document->embedUsedCharactersOnly() ? m_whole : m_used)->setChecked(true);
        // The toggled signal does this only when the box changes. Going from one presentation to
        // another with the same flag sends none, so the state is set here as well.
        m_used->setEnabled(m_embeds->isChecked());
        m_whole->setEnabled(m_embeds->isChecked());
    }

    KComboBoxEx *m_unit, *m_format, *m_documents;
    QLineEdit *m_name, *m_initials;
    KFolderField *m_folder;
    QCheckBox *m_embeds;
    QRadioButton *m_used, *m_whole;
    QButtonGroup *m_start;
};

}

// The presentation isn't used by this page or the two below. The parameter is there because the
// table of pages in the options dialog holds functions of this one signature. The new page has no
// parent yet; the scroll area it is put into takes it over.
OptionsPage *makeViewOptions(KVPresentation *)
{
    return new ViewOptions;
}

OptionsPage *makeEditOptions(KVPresentation *)
{
    return new EditOptions;
}

OptionsPage *makeGeneralOptions(KVPresentation *)
{
    return new GeneralOptions;
}
