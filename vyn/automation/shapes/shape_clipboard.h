#pragma once
// Shapes, pictures and texts between the clipboard and a page.
#include "vyn/automation/shapes/arrange.h"
#include "vyn/io/clipboard/paste_formats.h"

#include <optional>

struct IKShapeRange;
class VynShapeTree;

/// What scripts ask for; others than these can't be pasted onto a page.
enum PasteDataType : int {
    PasteDefault = 0,
    PasteBitmap = 1,
    PasteMetafile = 2,
    PasteWindowsMetafile = 3,
    PasteGif = 4,
    PasteJpeg = 5,
    PastePng = 6,
    PastePlainText = 7,
    PasteHtml = 8,
    PasteRichText = 9,
    PasteObject = 10,
    PasteShapes = 11,
    PasteSvg = 12,
    PasteFiles = 13,
    PasteImage = 14,
    PasteEmbedSource = 15, ///< as PasteObject
};

HRESULT copyToClipboard(IKShapeRange *shapes);

/// How objects of other programs are pasted.
struct ObjectWish {
    bool isLinked = false, isIcon = false;
    QString iconFile {};
    int iconIndex = 0;
    QString iconLabel {};
};

struct PasteWish {
    PasteDataType type = PasteDefault;
    PasteMode mode = PasteMode::Usual;
    /// Pictures go into an empty placeholder of the page that takes them.
    bool fillsPlaceholder = false;
    /// Plain text with tabs.
    bool tabsMakeTable = false;
    /// Somebody sits there: afterwards they hear which file can't be shown, and that pictures could be smaller.
    bool tellsUser = false;
    ObjectWish object {};
    /// The words of a web page went there: only the pictures between them come, and lie beside it.
    drawing::AbstractShape *words = nullptr;
};
/// What pasteOntoPage answers for a picture that nobody can read.
constexpr HRESULT PictureUnreadable = E_UNEXPECTED;
/// On top of the page, inside the caller's undo step; `added` gets the new shapes. Slides and masters come as pictures.
/// E_FAIL when the data has nothing like that.
HRESULT pasteOntoPage(const QMimeData *data, VynShapeTree *page, const PasteWish &wish, ShapeList *added);

/// Asks for text with tabs, where no other text would simply take it. Nothing: it shall not be pasted at all.
std::optional<bool> confirmPasteTabsAsTable(const QMimeData *data);
/// Photos take far more room than slides can show: the presentation's window says so, unless the options want them whole.
void requestShapeCompression(const ShapeList &added);

/// A copy on top of its original would not be seen: new shapes move away from those that they cover.
void offsetInsertedShapes(VynShapeTree *page, const ShapeList &added);
/// Together in the middle of the point, in EMU of the page.
void moveTo(const ShapeList &shapes, const QPointF &centre);
