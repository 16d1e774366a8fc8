#pragma once
// Copied things as a presentation that nobody sees.
#include "core/base/ptr.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/model/document/presentation.h"

#include <QByteArray>

#include <optional>

struct EmbeddedFile;
struct PreparedFile;

/// What their linked pictures may show other programs.
struct CopiedLinks {
    QString folder; ///< from which they lead
    drawing::KnownLinks known; ///< there
    QStringList handedOn; ///< files that people let others have, without links in them
};

class UnpackedCopy {
public:
    explicit UnpackedCopy(const QByteArray &package, const CopiedLinks &links = {});
    /// As it would come into a presentation that may go back to others.
    UnpackedCopy(const PreparedFile &file, const WholeLinks::Source &from);
    ~UnpackedCopy();
    UnpackedCopy(const UnpackedCopy &) = delete;
    UnpackedCopy &operator=(const UnpackedCopy &) = delete;

    KPresentation *get() const { return m_presentation.get(); }
    /// Null when nothing could be read. Copied shapes lie on it.
    ISlide *slide() const;

private:
    UnpackedCopy();
    void read(const QByteArray &package);
    drawing::LinkFolder &places() const;

    zbase::tv_stdptr<KPresentation> m_presentation;
    bool m_isRead = false;
};

/// The slides of a package for others who see no more of it: without speaker's notes, places of photos and people's folders. Empty when it can't be read.
QByteArray slidesForOthers(const QByteArray &package, const WholeLinks::Source &from);
/// The same for an object, as a file of its kind. Nothing: it is no presentation, or one that only its password opens. Empty: nobody here can write it anew.
std::optional<QByteArray> presentationForOthers(const EmbeddedFile &file);
