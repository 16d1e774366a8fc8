#pragma once
#include <QString>

#include <vector>

struct IPresentation;
namespace drawing {
class AbstractShape;
class LinkFolder;
}

/// The file that an address means which stands in a document of that folder; empty when there is none on this computer.
QString localFile(const QString &address, const QString &folder);
/// What an address in a document of one folder becomes in one of another folder, or in one that has none yet (`to` is empty), to lead to the
/// same file. known: those that people made or loaded.
QString movedLink(const QString &address, const QString &from, const QString &to, const drawing::LinkFolder &known);

/// Files name what lies beside them without its folder. Slides and shapes that come from such a file into another
/// presentation go on leading to the same pictures, films and documents.
class WholeLinks {
public:
    /// Links that the document has now stay as they are.
    explicit WholeLinks(IPresentation *document);
    /// The shapes, which may be whole pages, have come in since, from a file of that folder. Inside the caller's step.
    void apply(const std::vector<drawing::AbstractShape *> &shapes, const QString &folder) const;

private:
    IPresentation *const m_document;
    size_t m_media = 0;
    int m_hyperlinks = 0;
};
