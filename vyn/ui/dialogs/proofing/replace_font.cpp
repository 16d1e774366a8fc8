/*
 * Replaces one font of a presentation with another, and registers the command that opens the
 * dialog for it. The command passes on the active presentation, which dialogUpdate reads back
 * through objParam() before it fills both lists. A replacement does not close the dialog:
 * replace() brings the list of document fonts up to date, so another can follow.
 */
#include "vyn/ui/dialogs/proofing/replace_font.h"

#include "core/app/application/application.h"
#include "core/app/command/command.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/control_names.h"
#include "core/app/dialog/message_box.h"
#include "core/app/widgets/combo_box.h"
#include "core/app/window/main_window.h"
#include "core/edit/selected_formats.h"
#include "core/layer/application.h"
#include "core/runtime/name_list.h"
#include "core/text/font_info.h"
#include "core/text/fonts.h"
#include "core/text/text_format.h"
#include "core/text/text_target.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation_fonts.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/text/used_fonts.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

namespace {

/// Of what is selected.
QString currentFont()
{
    IKApplication *application = KxApplication::coreApplication();
    QString name;
    // Asks for the Latin font of the selected texts; without an application an empty target is
    // asked instead.
    IKFontInfo(application ? selectedTexts(application->activeView()) : TextTarget()).GetScriptFontName(nullptr, &name, IKFontInfo::Latin);
    return name;
}

class KxRepalceFontCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(selection::mayChange()); }
    void onTriggered() override { runDialog(KxReplaceFontDlg::Id, static_cast<IKPresentationInfo *>(KVApplication::getInstance()->activePresentation())); }
};
const KCommandRegistration<KxRepalceFontCommand, KxMainWindow> s_command(u"KxRepalceFontCommand");

}

KxReplaceFontDlg::KxReplaceFontDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_from(new KComboBox(this))
    , m_to(new KComboBox(this))
    , m_replace(new QPushButton(tr("&Replace"), this))
{
    setWindowTitle(tr("Replace Font"));
    setWndClassName(this, "KxReplaceFontDlg");
    auto *close = new QPushButton(tr("Close"), this);
    auto *grid = new QGridLayout(this);
    // Each field takes two grid rows, the label above and the box with a button below, hence the
    // starts at 0 and 2. Replace thus stands beside the first box and Close beside the second.
    const auto add = [&](int row, const QString &text, KComboBox *box, QPushButton *button) {
        auto *label = new QLabel(text, this);
        label->setBuddy(box);
        box->setMinimumWidth(287);
        grid->addWidget(label, row, 0);
        grid->addWidget(box, row + 1, 0);
        grid->addWidget(button, row + 1, 1);
    };
    add(0, tr("Re&place:"), m_from, m_replace);
    add(2, tr("Replace &with:"), m_to, close);
    // Ties the window to the size its layout asks for, so the user cannot resize it.
    grid->setSizeConstraint(QLayout::SetFixedSize);
    nameControls({ { "fcbReplace", m_from }, { "fcbReplaceAs", m_to }, { "btnReplace", m_replace }, { "btnClose", close } });
    for (KComboBox *box : { m_from, m_to })
        connect(box, QOverload<int>::of(&QComboBox::currentIndexChanged), this, &KxReplaceFontDlg::updateButton);
    connect(m_replace, &QPushButton::clicked, this, &KxReplaceFontDlg::replace);
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
}

HRESULT KxReplaceFontDlg::dialogUpdate()
{
    m_presentation = dynamic_cast<KVPresentation *>(objParam());
    // Without a presentation the dialog still reports S_OK but is disabled as a whole, so
    // replace() cannot be clicked with a null pointer.
    setEnabled(m_presentation);
    if (!m_presentation)
        return S_OK;
    m_from->clear();
    m_from->addItems(documentFonts(m_presentation));
    // Else those that the machine lacks are the likely ones.
    const int selected = m_from->findText(currentFont(), Qt::MatchFixedString);
    // Tries the font of the selection, then the first missing font, then the first entry, as qMax
    // turns a -1 from findText into 0. MatchFixedString ignores case here, unlike the lookups in
    // replace().
    m_from->setCurrentIndex(qMax(0, selected >= 0 ? selected : m_from->findText(missingFonts(m_presentation->model()).value(0), Qt::MatchFixedString)));
    m_to->clear();
    m_to->addItems(TxFonts::families());
    // The proposal is made once, for the font selected at this point; picking another one above
    // does not change it.
    m_to->setCurrentIndex(qMax(0, m_to->findText(TxFonts::substitute(m_from->currentText()))));
    // If both lists stay empty no index changes and no signal comes, so the button is set
    // directly.
    updateButton();
    return S_OK;
}

void KxReplaceFontDlg::updateButton()
{
    m_replace->setEnabled(!m_from->currentText().isEmpty() && m_from->currentText() != m_to->currentText());
}

void KxReplaceFontDlg::replace()
{
    // Copies are taken because removing the entry below changes the current text of the box.
    const QString from = m_from->currentText(), to = m_to->currentText();
    if (ReplaceFonts(m_presentation, from, to) != S_OK) {
        zMessageBox(this, withNames(tr("Document does not have the font %1!"), { from }), {}, BoxWarning);
        return;
    }
    // What is replaced is no font of the presentation any more, but new texts may begin with the usual one.
    if (from != QLatin1String("Arial"))
        m_from->removeItem(m_from->currentIndex());
    // With Arial and Foo listed, replacing Foo with Carlito leaves Arial and Carlito. A font that
    // is already listed is not added twice.
    if (m_from->findText(to, Qt::MatchExactly | Qt::MatchCaseSensitive) < 0)
        m_from->addItem(to);
    // Both boxes now name the same font, so updateButton disables Replace until the user picks
    // another.
    m_from->setCurrentIndex(m_from->findText(to, Qt::MatchExactly | Qt::MatchCaseSensitive));
}
