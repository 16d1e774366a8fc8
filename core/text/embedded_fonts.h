#pragma once
// Fonts that documents bring along.
#include <QByteArray>
#include <QHash>
#include <QString>
#include <QVector>

#include <memory>

struct hb_set_t;

namespace TxEmbeddedFonts {

enum Result {
    Loaded,
    Known, ///< the system has the family
    NotAllowed, ///< its maker permits looking and printing at most
    Unreadable, ///< damaged, or packed in a way that we can't undo
};

/// Makes a font that people chose usable for all texts until the program ends. data: a font file as it is, or in the wrapper that
/// presentations have. name: of the family, as far as it is known.
Result load(const QByteArray &data, QString *name = nullptr);

struct Cut {
    QString family; ///< as the toolkit knows it
    bool bold = false, italic = false;
    bool isAddition = false; ///< to an installed family, which lacks it
};
using Cuts = QHash<QString, QVector<Cut>>; ///< by the names that documents use, in small letters

/// The fonts that one document brought. No others see them: their letters may show anything, such as a 9 for each 1.
class OfDocument {
public:
    OfDocument() = default;
    explicit OfDocument(QVector<QByteArray> fonts);
    /// What one document has, and under this name the font that another one calls so.
    OfDocument(const OfDocument &own, const QString &name, const OfDocument &other, const QString &there);
    QString familyFor(const QString &name, bool bold = false, bool italic = false) const;
    /// None of those that it calls so has a 9 for each 1.
    bool showsItsDigits(const QString &name) const;
    /// Words in this font look the same there. Files may hold different letters of one font; those that both have count.
    bool looksLike(const QString &name, const OfDocument &other, const QString &there) const;
    /// Whether the document's file has these letters of a font that is installed, too. Texts show the installed one.
    bool holds(const QString &name, const QString &letters) const;
    /// What others get of a font in the document's file, in its wrapper: the letters that texts are drawn with here, as nobody has seen any others.
    /// Null when it is only called like an installed one.
    QByteArray handedOn(const QString &name, const QByteArray &data) const;

private:
    QByteArray m_owner; ///< tells its fonts from those of others
    Cuts m_cuts;
    QHash<QString, std::shared_ptr<hb_set_t>> m_held; ///< letters that all cuts have, by names in small letters
};

/// While it lives, this thread has them everywhere, also where it knows only names of fonts.
class Use {
public:
    explicit Use(std::shared_ptr<const OfDocument> fonts);
    ~Use();
    Use(const Use &) = delete;

private:
    const std::shared_ptr<const OfDocument> m_outer;
};
std::shared_ptr<const OfDocument> inUse();
/// For texts whose document brought none.
std::shared_ptr<const OfDocument> none();

/// Under which family the system has the nearest cut of a font that was loaded or is in use; empty when none was. Documents
/// name "Open Sans Light" what is a light "Open Sans" there.
QString familyFor(const QString &name, bool bold = false, bool italic = false);
/// The same of those in use alone.
QString familyInUse(const QString &name);
/// The toolkit has it for some document alone.
bool isOfDocument(const QString &family);
/// What that document calls it; empty for all other fonts.
QString nameInDocument(const QString &family);
/// One was loaded.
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
