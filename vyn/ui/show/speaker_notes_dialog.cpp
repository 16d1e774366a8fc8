// The notes of a slide, to read and write while it is shown.
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "core/base/strings.h"
#include "core/layer/document_rights.h"
#include "core/runtime/texts.h"
#include "core/text/text_stream_face.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/commands/dispatch/change_in.h"
#include "vyn/commands/show/show.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/notes_text.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/text/find_text.h"
#include "vyn/model/text/text_fields.h"
#include "vyn/ui/dialogs/dialogs.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QVBoxLayout>

namespace {

const NamedText kStep { "Speaker Notes" };

// QPlainTextEdit takes the data for copying, cutting and dragging from one virtual method, so
// overriding that covers all three. Where copying isn't allowed it gives an empty object rather
// than null.
class NotesEdit final : public QPlainTextEdit {
public:
    using QPlainTextEdit::QPlainTextEdit;
    bool letsCopy = true;

protected:
    /// A drag asks, too.
    QMimeData *createMimeDataFromSelection() const override { return letsCopy ? QPlainTextEdit::createMimeDataFromSelection() : new QMimeData; }
};

class KxLecturerRemarkDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxLecturerRemarkDlg(QWidget *parent)
        : KxShellDialog(parent)
        , m_slideLabel(new QLabel(this))
        , m_text(new NotesEdit(this))
    {
        setWindowTitle(tr("Speaker Notes"));
        setWndClassName(this, "KxLecturerRemarkDlg");
        // Tab goes on to the button instead of into the notes, so the keyboard alone can leave the
        // field.
        m_text->setTabChangesFocus(true);
        m_text->setMinimumSize(int(KQIVStyle::dpiScaled(380)), int(KQIVStyle::dpiScaled(180)));
        m_slideLabel->setBuddy(m_text);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok, this);
        auto *column = new QVBoxLayout(this);
        for (QWidget *widget : std::initializer_list<QWidget *> { m_slideLabel, m_text, buttons })
            column->addWidget(widget);
        connect(buttons, &QDialogButtonBox::accepted, this, &KxLecturerRemarkDlg::accept);
    }
    int dialogType() const override { return SpeakerNotesDialog; }

    // Fills the dialog from the slide in objParam and fails when the object is no slide. The text
    // goes in first and the modified flag is cleared after it, because accept() decides by that
    // flag.
    HRESULT dialogUpdate() override
    {
        m_slide = zbase::queryInterface<ISlide>(objParam());
        if (!m_slide)
            return E_FAIL;
        int index = 0, first = 1;
        m_slide->getIndex(&index);
        m_slide->getPresentation()->pageSetup()->getFirstSlideNumber(&first);
        // The index counts from 0 and is added to the number of the first slide: where slides
        // start at 5, index 2 is shown as 7.
        m_slideLabel->setText(tr("&Slide: %1").arg(first + index));
        if (AbstractTextStream *notes = notesText(m_slide.get()))
            m_text->setPlainText(shownText(notes, { 0, notes->GetLength() - 1 }).replace(QChar(TxParagraphMark), QLatin1Char('\n')));
        m_text->moveCursor(QTextCursor::End);
        // Only what is typed from here on counts as a change, so closing an untouched dialog
        // writes nothing.
        m_text->document()->setModified(false);
        m_text->setReadOnly(!mayChange(m_slide->getSlideLayer()));
        // A read-only field can still be selected and copied, so the right to copy is kept apart
        // from the right to change.
        m_text->letsCopy = mayDo(documentOf(m_slide->getSlideLayer()), RightCopy);
        return S_OK;
    }

    /// Whoever leaves by Escape or the close box keeps what he wrote, too.
    void reject() override { accept(); }
    void accept() override
    {
        // Without this test each closing would replace the notes by the same text and add a step
        // to undo.
        if (m_text->document()->isModified()) {
            // The reverse of what dialogUpdate() does: each line break becomes a paragraph mark
            // again.
            const QString text = m_text->toPlainText().replace(QLatin1Char('\n'), QChar(TxParagraphMark));
            changeIn(m_slide->getSlideLayer(), kStep, [&] {
                // The notes are fetched within the change, so that whatever this call alters
                // belongs to the same step. The range replaced is the one dialogUpdate() showed,
                // up to one less than the length.
                AbstractTextStream *notes = notesText(m_slide.get(), true);
                return notes ? replaceText({ notes->GetTextFrame(), { 0, notes->GetLength() - 1 } }, text) : E_FAIL;
            });
        }
        KxShellDialog::accept();
    }

private:
    // Set by dialogUpdate(), which has to succeed before accept() can write changed text.
    zbase::tv_stdptr<ISlide> m_slide;
    QLabel *m_slideLabel;
    NotesEdit *m_text;
};

}

// A parent deletes the dialog as its child; with a null parent the caller has to do it.
IShellDialogInit *makeSpeakerNotesDialog(QWidget *parent)
{
    return new KxLecturerRemarkDlg(parent);
}

#include "speaker_notes_dialog.moc"
