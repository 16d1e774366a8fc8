#include "vyn/ui/dialogs/edit/paste_special_dialog.h"

#include "core/runtime/texts.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/io/clipboard/clipboard_data.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

enum Role { TypeRole = Qt::UserRole, ResultRole };

const struct {
    PasteFormat format;
    int type;
    NamedText name, result;
} kItems[] = {
    { PasteFormat::Slides, PastePages,
        { "zav_copypaste", "Data of Talvane Presentation Slide.", "TX_ZAV_CF_SLIDES_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as Data of Talvane Presentation Slide.", "TX_ZAV_CF_SLIDES_RESULTNAME" } },
    { PasteFormat::Slides, PasteEmbedded, { "zav_copypaste", "Presentation Object", "TX_ZAV_CF_OBJECT_DISPNAME" },
        { "zav_copypaste", "The slides will be inserted as one object, which a double click opens.", "TX_ZAV_CF_OBJECT_RESULTNAME" } },
    { PasteFormat::Shapes, PasteShapes, { "zav_copypaste", "Qiv Office Graphic Object", "TX_ZAV_CF_DRAWING_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as Qiv Office Graphic Object.", "TX_ZAV_CF_DRAWING_RESULTNAME" } },
    { PasteFormat::Html, PasteHtml, { "zav_copypaste", "HTML Format", "TX_ZAV_CF_HTML_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as HTML Format.", "TX_ZAV_CF_HTML_RESULTNAME" } },
    { PasteFormat::Text, PastePlainText, { "zav_copypaste", "Unformatted Text", "TX_ZAV_CF_TEXT_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as text without any formatting.", "TX_ZAV_CF_TEXT_RESULTNAME" } },
    { PasteFormat::Svg, PasteSvg, { "zav_copypaste", "Picture (SVG)", "TX_ZAV_CF_PIC_SVG_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as a SVG picture.", "TX_ZAV_CF_PIC_SVG_RESULTNAME" } },
    { PasteFormat::Png, PastePng, { "zav_copypaste", "Picture (PNG)", "TX_ZAV_CF_PIC_PNG_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as a PNG picture.", "TX_ZAV_CF_PIC_PNG_RESULTNAME" } },
    { PasteFormat::Jpeg, PasteJpeg, { "zav_copypaste", "Picture (JPG)", "TX_ZAV_CF_PIC_JPG_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as a JPG picture.", "TX_ZAV_CF_PIC_JPG_RESULTNAME" } },
    { PasteFormat::Gif, PasteGif, { "zav_copypaste", "Picture (GIF)", "TX_ZAV_CF_PIC_GIF_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as a GIF picture.", "TX_ZAV_CF_PIC_GIF_RESULTNAME" } },
    { PasteFormat::Metafile, PasteMetafile, { "zav_copypaste", "Picture (Enhanced Metafile)", "TX_ZAV_CF_PIC_ENHMETAFILEPICT_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as an Enhanced Metafile.", "TX_ZAV_CF_PIC_ENHMETAFILEPICT_RESULTNAME" } },
    { PasteFormat::WindowsMetafile, PasteWindowsMetafile,
        { "zav_copypaste", "Picture (Windows Metafile)", "TX_ZAV_CF_PIC_METAFILEPICT_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as Picture (Windows Metafile).", "TX_ZAV_CF_PIC_METAFILEPICT_RESULTNAME" } },
    { PasteFormat::Bitmap, PasteBitmap, { "zav_copypaste", "Bitmap", "TX_ZAV_CF_PIC_BITMAP_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as a Bitmap picture.", "TX_ZAV_CF_PIC_BITMAP_RESULTNAME" } },
    { PasteFormat::Files, PasteFiles, { "zav_copypaste", "FILES", "TX_ZAV_CF_HDROP_DISPNAME" },
        { "zav_copypaste", "The contents of the clipboard will be inserted as FILES Format.", "TX_ZAV_CF_HDROP_RESULTNAME" } },
};

}

KxPasteSpecialDlg::KxPasteSpecialDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_formats(new QListWidget)
    , m_result(new QLabel)
    , m_isLinked(new QCheckBox(tr("Paste &link")))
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
    layout->addWidget(m_result);
    layout->addWidget(m_isLinked);
    layout->addWidget(buttons);
    const auto showResult = [this](QListWidgetItem *item) { m_result->setText(item ? item->data(ResultRole).toString() : QString()); };
    connect(m_formats, &QListWidget::currentItemChanged, this, showResult);
    connect(m_formats, &QListWidget::itemDoubleClicked, this, &KxPasteSpecialDlg::accept);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxPasteSpecialDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &KxPasteSpecialDlg::reject);

    QList<int> known;
    for (const OfferedFormat &offered : offeredFormats(vynMimeData::onClipboard())) {
        const PasteFormat format = offered.format == PasteFormat::Masters || offered.format == PasteFormat::Layouts ? PasteFormat::Slides
            : offered.format == PasteFormat::FormattedText                                                         ? PasteFormat::Html
                                                                                                                   : offered.format;
        for (const auto &item : kItems) {
            if (item.format != format || known.contains(item.type))
                continue;
            known.append(item.type);
            auto *row = new QListWidgetItem(item.name.text(), m_formats);
            row->setData(TypeRole, item.type);
            row->setData(ResultRole, item.result.text());
        }
    }
    const QString source = linkSourceOf(vynMimeData::onClipboard());
    m_isLinked->setEnabled(!source.isEmpty());
    m_isLinked->setToolTip(source.isEmpty() ? tr("Only what comes from a saved file can be linked.") : tr("The slide shows “%1”, wherever it goes on.").arg(QFileInfo(source).fileName()));
    m_formats->setCurrentRow(0);
    buttons->button(QDialogButtonBox::Ok)->setEnabled(m_formats->count());
    if (!m_formats->count())
        m_result->setText(tr("There is nothing on the clipboard that can be pasted."));
    resize(sizeHint().expandedTo(QSize(24, 20) * fontMetrics().averageCharWidth() * 2));
}

void KxPasteSpecialDlg::accept()
{
    if (const QListWidgetItem *item = m_formats->currentItem())
        *static_cast<PasteChoice *>(userData()) = { item->data(TypeRole).toInt(), m_isLinked->isChecked() };
    KxShellDialog::accept();
}
