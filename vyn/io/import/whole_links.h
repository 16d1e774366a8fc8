#pragma once
#include "core/drawing/link_folder.h"

struct IPresentation;

/// The file that an address means which stands in a document of that folder; empty when there is none on this computer.
QString localFile(const QString &address, const QString &folder);
/// What an address in a document of one folder becomes in one of another folder, or in one that has none yet (`to` is empty), to lead to the
/// same file. known: those that people made or loaded.
QString movedLink(const QString &address, const QString &from, const QString &to, const drawing::LinkFolder &known);

/// Files name what lies beside them without its folder. Slides and shapes that come from such a file into another
/// presentation go on leading to the same pictures, films and documents.
class WholeLinks {
public:
    /// Where they come from.
    struct Source {
        bool isOther = false; ///< else they stay as they are
        QString folder {}; ///< empty without a file
        QStringList known {}; ///< that people made or loaded there
        bool isOfStranger = false; ///< another program says so: it may name any folder
    };
    /// What comes in while this lives is changed; links that the document has now stay as they are.
    WholeLinks(IPresentation *document, const Source &source);
    ~WholeLinks();
    WholeLinks(const WholeLinks &) = delete;
    /// Films and links to click; pictures are changed while they come in. Inside the caller's step.
    void apply() const;

private:
    drawing::IncomingLink moved(const QString &picture) const;

    IPresentation *const m_document;
    const Source m_source;
    drawing::LinkFolder m_known;
    size_t m_media = 0;
    int m_hyperlinks = 0;
};
