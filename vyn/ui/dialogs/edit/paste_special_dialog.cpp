/*
 * Lists the forms in which the clipboard can be pasted and writes the chosen one into the caller's
 * PasteChoice. The constructor reads the clipboard once, matches what it offers against kItems and
 * stores in each row what the other steps need: the paste type, the sentence about the result and
 * whether a link is possible. Choosing a row updates the label and the two check boxes from that
 * data. accept reads the current row back and fills the PasteChoice behind userData, which
 * therefore has to be set before the dialog is used.
 */
#include "vyn/ui/dialogs/edit/paste_special_dialog.h"

#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/object_formats.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/model/document/presentation.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

// What a row carries besides its text. Starts at Qt::UserRole, because the roles below it belong
// to Qt.
enum Role { TypeRole = Qt::UserRole, ResultRole, LinkRole };

// Looked up by format; rows appear in the order in which the clipboard offers its formats, not in
// the order of this table. The %s in the name of the object entry is replaced when the row is
// made.
const struct {
    PasteFormatKind format;
    int type;
    NamedText name, result;
} kItems[] = {
    { PasteFormatKind::Slides, PastePages,
        "Data of Talvane Presentation Slide.",
        "The contents of the clipboard will be inserted as Data of Talvane Presentation Slide." },
    { PasteFormatKind::Shapes, PasteShapes, "Qiv Office Graphic Object",
        "The contents of the clipboard will be inserted as Qiv Office Graphic Object." },
    { PasteFormatKind::Html, PasteHtml, "HTML Format",
        "The contents of the clipboard will be inserted as HTML Format." },
    { PasteFormatKind::Text, PastePlainText, "Unformatted Text",
        "The contents of the clipboard will be inserted as text without any formatting." },
    { PasteFormatKind::Svg, PasteSvg, "Picture (SVG)",
        "The contents of the clipboard will be inserted as a SVG picture." },
    { PasteFormatKind::Png, PastePng, "Picture (PNG)",
        "The contents of the clipboard will be inserted as a PNG picture." },
    { PasteFormatKind::Jpeg, PasteJpeg, "Picture (JPG)",
        "The contents of the clipboard will be inserted as a JPG picture." },
    { PasteFormatKind::Gif, PasteGif, "Picture (GIF)",
        "The contents of the clipboard will be inserted as a GIF picture." },
    { PasteFormatKind::Metafile, PasteMetafile, "Picture (Enhanced Metafile)",
        "The contents of the clipboard will be inserted as an Enhanced Metafile." },
    { PasteFormatKind::WindowsMetafile, PasteWindowsMetafile,
        "Picture (Windows Metafile)",
        "The contents of the clipboard will be inserted as Picture (Windows Metafile)." },
    { PasteFormatKind::Bitmap, PasteBitmap, "Bitmap",
        "The contents of the clipboard will be inserted as a Bitmap picture." },
    { PasteFormatKind::Object, PasteObject, "%s Object",
        "The contents of the clipboard will be inserted as an OLE Object." },
    { PasteFormatKind::Files, PasteFiles, "FILES",
        "The contents of the clipboard will be inserted as FILES Format." },
};

}

KxPasteSpecialDlg::KxPasteSpecialDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_formats(new QListWidget)
    , m_link(new QCheckBox(tr("Paste &link")))
    , m_icon(new QCheckBox(tr("&Display as icon")))
    , m_result(new QLabel)
{
    setWindowTitle(tr("Paste Special"));
    auto *layout = new QVBoxLayout(this);
    auto *label = new QLabel(tr("Paste &as:"));
    label->setBuddy(m_formats);
    m_result->setWordWrap(true);
    m_result->setMinimumHeight(2 * fontMetrics().lineSpacing());
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    layout->addWidget(label);
    layout->addWidget(m_formats, 1);
    layout->addWidget(m_link);
    layout->addWidget(m_icon);
    layout->addWidget(m_result);
    layout->addWidget(buttons);
    // Also copes with no current item: the type is then -1, which matches no paste type, so the
    // label is emptied and both boxes go off. A box that is disabled keeps its tick, so accept has
    // to ask for both.
    const auto showResult = [this](QListWidgetItem *item) {
        m_result->setText(item ? item->data(ResultRole).toString() : QString());
        const int type = item ? item->data(TypeRole).toInt() : -1;
        m_link->setEnabled(item && item->data(LinkRole).toBool());
        m_icon->setEnabled(type == PasteObject || type == PasteFiles);
    };
    // Connected before there are rows, so that setCurrentRow below already fills the label and
    // sets the boxes.
    connect(m_formats, &QListWidget::currentItemChanged, this, showResult);
    connect(m_formats, &QListWidget::itemDoubleClicked, this, &KxPasteSpecialDlg::accept);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxPasteSpecialDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &KxPasteSpecialDlg::reject);

    // Types that have a row. Slides, masters and layouts all lead to PastePages, for example, and
    // must give one row between them.
    QList<int> known;
    const KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    const QMimeData *data = vynMimeData::getClipboardMimeData(presentation ? presentation->coreDocument() : nullptr);
    for (const KPasteSpecItem &offered : enumClipboardPasteFormats(data)) {
        // Masters and layouts are pasted as slides, and formatted text shares the entry of HTML.
        // Other formats stand for themselves; one without an entry in kItems adds no row.
        const PasteFormatKind format = offered.format == PasteFormatKind::Masters || offered.format == PasteFormatKind::Layouts ? PasteFormatKind::Slides
            : offered.format == PasteFormatKind::FormattedText                                                         ? PasteFormatKind::Html
                                                                                                                   : offered.format;
        for (const auto &item : kItems) {
            if (item.format != format || known.contains(item.type))
                continue;
            known.append(item.type);
            // The HTML entry also serves a clipboard that has rich text but no HTML; such a row
            // gets its own name and result sentence while its type stays PasteHtml.
            const bool isObject = item.type == PasteObject, isRichText = item.type == PasteHtml && !data->hasHtml() && hasRichText(data);
            auto *row = new QListWidgetItem(isRichText ? tr("Formatted Text (RTF)") : isObject ? item.name.text().replace(QLatin1String("%s"), vynMimeData::objectTypeIn(data)) : item.name.text(), m_formats);
            // Files can be linked in any case, an object only if the clipboard names the source of
            // its link.
            row->setData(LinkRole, item.type == PasteFiles || (isObject && !vynMimeData::linkIn(data).name.isEmpty()));
            row->setData(TypeRole, item.type);
            row->setData(ResultRole, isRichText ? tr("The contents of the clipboard will be inserted as text with its formatting.") : item.result.text());
        }
    }
    // Comes after the rows have all their data, since showResult reads it at once. In an empty
    // list nothing becomes current and the message below stays.
    m_formats->setCurrentRow(0);
    buttons->button(QDialogButtonBox::Ok)->setEnabled(m_formats->count());
    if (!m_formats->count())
        m_result->setText(tr("There is nothing on the clipboard that can be pasted."));
    // At least 48 by 40 average characters wide: with 7 pixels a character that is 336 by 280.
    resize(sizeHint().expandedTo(QSize(24, 20) * fontMetrics().averageCharWidth() * 2));
}

// Without a current row the caller's PasteChoice stays as it was, though the dialog still closes
// as accepted.
void KxPasteSpecialDlg::accept()
{
    // A tick counts only while its box is enabled: one set for files and left there on moving to
    // plain text gives false.
    if (const QListWidgetItem *item = m_formats->currentItem())
        *static_cast<PasteChoice *>(userData())
            = { item->data(TypeRole).toInt(), { m_link->isEnabled() && m_link->isChecked(), m_icon->isEnabled() && m_icon->isChecked() } };
    KxShellDialog::accept();
}
