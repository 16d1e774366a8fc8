#include "vyn/ui/dialogs/edit/paste_special_dialog.h"

#include "core/runtime/texts.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/object_formats.h"
#include "vyn/io/clipboard/text_formats.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

enum Role { TypeRole = Qt::UserRole, ResultRole, LinkRole };

const struct {
    PasteFormatKind format;
    int type;
    NamedText name, result;
} kItems[] = {
    { PasteFormatKind::Slides, PastePages,
        { "zav_copypaste", "Data of Talvane Presentation Slide.", "TX_ZAV_CF_SLIDES_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as Data of Talvane Presentation Slide.", "TX_ZAV_CF_SLIDES_RESULTNAME" } },
    { PasteFormatKind::Shapes, PasteShapes, { "zav_copypaste", "Qiv Office Graphic Object", "TX_ZAV_CF_DRAWING_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as Qiv Office Graphic Object.", "TX_ZAV_CF_DRAWING_RESULTNAME" } },
    { PasteFormatKind::Html, PasteHtml, { "zav_copypaste", "HTML Format", "TX_ZAV_CF_HTML_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as HTML Format.", "TX_ZAV_CF_HTML_RESULTNAME" } },
    { PasteFormatKind::Text, PastePlainText, { "zav_copypaste", "Unformatted Text", "TX_ZAV_CF_TEXT_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as text without any formatting.", "TX_ZAV_CF_TEXT_RESULTNAME" } },
    { PasteFormatKind::Svg, PasteSvg, { "zav_copypaste", "Picture (SVG)", "TX_ZAV_CF_PIC_SVG_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as a SVG picture.", "TX_ZAV_CF_PIC_SVG_RESULTNAME" } },
    { PasteFormatKind::Png, PastePng, { "zav_copypaste", "Picture (PNG)", "TX_ZAV_CF_PIC_PNG_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as a PNG picture.", "TX_ZAV_CF_PIC_PNG_RESULTNAME" } },
    { PasteFormatKind::Jpeg, PasteJpeg, { "zav_copypaste", "Picture (JPG)", "TX_ZAV_CF_PIC_JPG_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as a JPG picture.", "TX_ZAV_CF_PIC_JPG_RESULTNAME" } },
    { PasteFormatKind::Gif, PasteGif, { "zav_copypaste", "Picture (GIF)", "TX_ZAV_CF_PIC_GIF_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as a GIF picture.", "TX_ZAV_CF_PIC_GIF_RESULTNAME" } },
    { PasteFormatKind::Metafile, PasteMetafile, { "zav_copypaste", "Picture (Enhanced Metafile)", "TX_ZAV_CF_PIC_ENHMETAFILEPICT_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as an Enhanced Metafile.", "TX_ZAV_CF_PIC_ENHMETAFILEPICT_RESULTNAME" } },
    { PasteFormatKind::WindowsMetafile, PasteWindowsMetafile,
        { "zav_copypaste", "Picture (Windows Metafile)", "TX_ZAV_CF_PIC_METAFILEPICT_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as Picture (Windows Metafile).", "TX_ZAV_CF_PIC_METAFILEPICT_RESULTNAME" } },
    { PasteFormatKind::Bitmap, PasteBitmap, { "zav_copypaste", "Bitmap", "TX_ZAV_CF_PIC_BITMAP_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as a Bitmap picture.", "TX_ZAV_CF_PIC_BITMAP_RESULTNAME" } },
    { PasteFormatKind::Object, PasteObject, { "zav_copypaste", "%s Object", "TX_ZAV_CF_EMBEDDEDOBJECT_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as an OLE Object.", "TX_ZAV_CF_EMBEDDEDOBJECT_RESULTNAME" } },
    { PasteFormatKind::Files, PasteFiles, { "zav_copypaste", "FILES", "TX_ZAV_CF_HDROP_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as FILES Format.", "TX_ZAV_CF_HDROP_RESULTNAME" } },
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
    const auto showResult = [this](QListWidgetItem *item) {
        m_result->setText(item ? item->data(ResultRole).toString() : QString());
        const int type = item ? item->data(TypeRole).toInt() : -1;
        m_link->setEnabled(item && item->data(LinkRole).toBool());
        m_icon->setEnabled(type == PasteObject || type == PasteFiles);
    };
    connect(m_formats, &QListWidget::currentItemChanged, this, showResult);
    connect(m_formats, &QListWidget::itemDoubleClicked, this, &KxPasteSpecialDlg::accept);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxPasteSpecialDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &KxPasteSpecialDlg::reject);

    QList<int> known;
    const QMimeData *data = vynMimeData::getClipboardMimeData();
    for (const KPasteSpecItem &offered : enumClipboardPasteFormats(data)) {
        const PasteFormatKind format = offered.format == PasteFormatKind::Masters || offered.format == PasteFormatKind::Layouts ? PasteFormatKind::Slides
            : offered.format == PasteFormatKind::FormattedText                                                         ? PasteFormatKind::Html
                                                                                                                   : offered.format;
        for (const auto &item : kItems) {
            if (item.format != format || known.contains(item.type))
                continue;
            known.append(item.type);
            const bool isObject = item.type == PasteObject, isRichText = item.type == PasteHtml && !data->hasHtml() && hasRichText(data);
            auto *row = new QListWidgetItem(isRichText ? tr("Formatted Text (RTF)") : isObject ? item.name.text().replace(QLatin1String("%s"), vynMimeData::objectTypeIn(data)) : item.name.text(), m_formats);
            row->setData(LinkRole, item.type == PasteFiles || (isObject && !vynMimeData::linkIn(data).name.isEmpty()));
            row->setData(TypeRole, item.type);
            row->setData(ResultRole, isRichText ? tr("The contents of the clipboard will be inserted as text with its formatting.") : item.result.text());
        }
    }
    m_formats->setCurrentRow(0);
    buttons->button(QDialogButtonBox::Ok)->setEnabled(m_formats->count());
    if (!m_formats->count())
        m_result->setText(tr("There is nothing on the clipboard that can be pasted."));
    resize(sizeHint().expandedTo(QSize(24, 20) * fontMetrics().averageCharWidth() * 2));
}

void KxPasteSpecialDlg::accept()
{
    if (const QListWidgetItem *item = m_formats->currentItem())
        *static_cast<PasteChoice *>(userData())
            = { item->data(TypeRole).toInt(), { m_link->isEnabled() && m_link->isChecked(), m_icon->isEnabled() && m_icon->isChecked() } };
    KxShellDialog::accept();
}
