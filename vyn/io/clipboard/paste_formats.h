#pragma once
// Which of the clipboard's formats a pane pastes.
#include <QStringList>

#include <vector>

class QMimeData;

/// Every format that can be pasted, as one of these. Scripts and settings never see the numbers.
enum class PasteFormatKind : int {
    None = -1,
    Slides = 0,
    Masters = 1,
    Shapes = 2,
    FormattedText = 3,
    Text = 5,
    Image = 6, ///< whatever the desktop makes an image of
    Bitmap = 7,
    Metafile = 8,
    WindowsMetafile = 9,
    Svg = 10,
    Png = 11,
    Gif = 12,
    Jpeg = 13,
    Object = 14, ///< a document of another program
    Files = 15,
    Html = 16,
    Layouts = 19,
};

enum class PasteMode { Usual, PlainText, KeepsFormat };

struct KPasteSpecItem {
    PasteFormatKind format;
    QString mimeType;
};

/// The best first.
std::vector<KPasteSpecItem> enumClipboardPasteFormats(const QMimeData *data);
/// What a pane of this kind (ViewKind) makes of the data; None when there is nothing for it.
KPasteSpecItem choosePasteFormat(const QMimeData *data, int pane, PasteMode mode = PasteMode::Usual);
/// Whether a pane of this kind takes any of them.
bool canPaste(const std::vector<KPasteSpecItem> &offered, int pane);
bool isPicture(PasteFormatKind format);

/// Those on this computer. Any can be put on a slide.
QStringList filesIn(const QMimeData *data);
/// What copied cells of a spreadsheet come from writes their formats so that they are worth keeping.
bool isClipboardFromSpreadsheet(const QMimeData *data);
