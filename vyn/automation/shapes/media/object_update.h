#pragma once
// Objects of other programs whose files have changed.
#include "core/base/types.h"
#include "vyn/automation/shapes/media/shown_sheet.h"

#include <QString>

class KVPresentation;
class QImage;
struct EmbeddedFile;
struct IBreakIO;
namespace drawing {
class AbstractShape;
}

enum class ObjectPicture {
    Later, ///< by the way, when another program has to make it; it joins the step of the file if nothing came between
    AtOnce ///< waits for that program, without events
};

/// Puts another version of its file behind an object, and what that shows now onto the slide. Of linked objects only the
/// picture changes. One undo step. E_NOTIMPL: the picture of a linked file is old, and no program here could make another.
/// known: what other objects showed of that file just now; null until one was painted.
HRESULT updateObject(KVPresentation *presentation, drawing::AbstractShape *shape, const EmbeddedFile &now, ObjectPicture when, QImage *known = nullptr);

/// Before people hand it on: objects whose picture is still older than their file, after copying, redoing or Escape, get theirs by the way.
void expectOldPictures(KVPresentation *presentation);

/// Shows an object's content in place of its icon. One undo step; the same failures.
HRESULT showContent(KVPresentation *presentation, drawing::AbstractShape *shape);

/// Presentations; all else takes another program and its time.
bool isPaintedHere(const QString &path);

/// What an object with that file shows: the first slide or page without its margins, of a workbook what copyOfShownSheet() leaves. Presentations are
/// painted here, on the window's thread; all others by the program of "Support/ConverterCommand", on any. E_NOTIMPL: there is none.
/// shown: of presentations the item is the number of a slide.
HRESULT pictureOfFile(const QString &path, IBreakIO *work, QImage *picture, const ShownPart &shown = {});
