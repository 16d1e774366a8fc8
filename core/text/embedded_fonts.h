#pragma once
// Fonts that documents bring along.
#include <QByteArray>
#include <QString>

namespace TxEmbeddedFonts {

enum Result {
    Loaded,
    Known, ///< the system has the family
    NotAllowed, ///< its maker permits looking and printing at most
    Unreadable, ///< damaged, or packed in a way that we can't undo
};

/// Makes the font usable for all texts until the program ends. data: a font file as it is, or in the wrapper that
/// presentations have. name: of the family, as far as it is known.
Result load(const QByteArray &data, QString *name = nullptr);

/// Under which family the system has the nearest cut of a font that some document brought; empty when none did. Documents
/// name "Open Sans Light" what is a light "Open Sans" there.
QString familyFor(const QString &name, bool bold = false, bool italic = false);
/// Some document brought one.
bool hasAny();
bool hasRefused();
/// A document brought it, but nobody else may edit texts in it.
bool isRefused(const QString &name);

/// Whether a document may keep the installed family. Quick: nothing is packed.
bool canSave(const QString &family);

/// An installed font in the wrapper that presentations have, with those characters alone, or with all of them. Null when
/// the family has no such cut of its own, or its maker forbids to hand it on.
QByteArray save(const QString &family, bool bold, bool italic, const QString &characters = {});

}
