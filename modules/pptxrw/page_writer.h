#pragma once
#include "core/markup/dml.h"

#include <functional>

class KPresentation;
struct IMasterBase;
struct ISlideBase;

namespace pptxrw {

struct PageKind {
    int category; ///< SlideCategory
    const char *element, *relation, *part;
};
const PageKind &kindOf(ISlideBase *page);

/// Writes what the part of a slide, layout, master or notes page says.
class PageWriter {
public:
    enum Additions { WithAdditions, WithoutAdditions };
    /// Additions: what people draw on a master and set for its slides, and what goes along to the next design.
    explicit PageWriter(ISlideBase *page, Additions additions = WithAdditions)
        : m_page(page)
        , m_additions(additions)
    {
    }
    /// `writeLayouts` writes the list of layouts of a master.
    void write(dml::WriteContext &, const std::function<void()> &writeLayouts = {}) const;
    /// A slide that has the colours of the page, and only some of its shapes.
    void writeShapes(dml::WriteContext &, const std::vector<drawing::AbstractShape *> &shapes) const;
    void writeBackground(dml::WriteContext &) const;
    void writeColorMapping(dml::WriteContext &) const;
    void writeTiming(dml::WriteContext &) const;
    void writeTextStyles(dml::WriteContext &) const;
    /// False when the page has the colours and fonts of its master.
    bool writeThemeOverride(dml::WriteContext &) const;

    /// Equal as long as the same would be written.
    static QByteArray digest(KPresentation *, ISlideBase *page);
    /// Equal for layouts of several presentations that look the same, whichever slides their links lead to.
    static QByteArray layoutDigest(KPresentation *, ISlideBase *layout, Additions = WithAdditions);
    /// The same for a master with its theme. Copies of a design have other names, and may be kept unused.
    static QByteArray designDigest(KPresentation *, IMasterBase *master, Additions = WithAdditions);

private:
    void writeAttributes(dml::WriteContext &) const;
    void writeOwnShapes(dml::WriteContext &) const;
    void writeTiming(dml::WriteContext &, const std::function<bool(unsigned shape)> &isThere) const;
    void writeHeaderFooter(dml::WriteContext &) const;

    ISlideBase *const m_page;
    const Additions m_additions;
};

}
