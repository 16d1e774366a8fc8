/*
 * Two small questions about media, both laid out as a question sign with a column beside it. The
 * first asks how an inserted medium starts, and its answer is nothing but the dialog's result. The
 * second confirms that background music is deleted and also stores whether to ask again.
 */
#include "vyn/ui/dialogs/media/media_questions.h"

#include "core/app/application/application.h"
#include "core/app/style/style.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/commands/media/playback.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

/// The column beside the sign.
static QVBoxLayout *layOut(QDialog *dialog, QLabel *question)
{
    auto *row = new QHBoxLayout(dialog);
    auto *sign = new QLabel(dialog);
    sign->setPixmap(KApplication::loadIcon(QStringLiteral("MessageQuestion")).pixmap(px(32)));
    row->addWidget(sign, 0, Qt::AlignTop);
    auto *column = new QVBoxLayout;
    row->addLayout(column);
    column->addWidget(question);
    return column;
}

KxInsertMediaDlg::KxInsertMediaDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_question(new QLabel(this))
{
    setWindowTitle(tr("Qiv Presentation"));
    setWndClassName(this, "KxInsertMediaDlg");
    QVBoxLayout *column = layOut(this, m_question);
    auto *buttons = new QDialogButtonBox(this);
    buttons->addButton(tr("&Automatically"), QDialogButtonBox::AcceptRole);
    // This answer rejects the dialog, the same result that Escape gives in a QDialog. So accepted
    // means that the medium starts by itself, and rejected that it waits for a click.
    auto *clicked = buttons->addButton(tr("When &Clicked"), QDialogButtonBox::RejectRole);
    clicked->setDefault(true);
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

void KxInsertMediaDlg::dialogUserdataChanged()
{
    // The label is empty until user data arrives; its mere presence selects the wording for music.
    m_question->setText(userData() ? tr("How do you want the music to start in the slide show?") : tr("How do you want the movie to start in the slide show?"));
}

int KxInsertMediaDlg::dialogType() const { return media::InsertDialog; }

KxDeleteBkgndMusicDlg::KxDeleteBkgndMusicDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_neverAgain(new QCheckBox(tr("&Do not prompt next time."), this))
{
    setWindowTitle(tr("Delete Background Music"));
    setWndClassName(this, "KxDeleteBkgndMusicDlg");
    QVBoxLayout *column = layOut(this, new QLabel(tr("Are you sure to delete the background music from current slide?"), this));
    column->addWidget(m_neverAgain);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Yes | QDialogButtonBox::No, this);
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

int KxDeleteBkgndMusicDlg::dialogType() const { return media::DeleteMusicDialog; }

void KxDeleteBkgndMusicDlg::done(int result)
{
    // Saved here since both accept() and reject() of a QDialog end in done(), so No and Escape
    // store the choice as well. The box says "do not" and the setting says "show", hence the
    // negation: a ticked box stores false.
    KVApplication::getInstance()->settings()->SetValue(Setting::ShowDeleteBkgndMusicDlg, !m_neverAgain->isChecked());
    KxShellDialog::done(result);
}
