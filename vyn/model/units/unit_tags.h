#pragma once
// Designs from a service mark the shapes that they laid out together: a unit is a set of shapes with tags, nothing else.
#include "core/base/ptr.h"
#include "core/drawing/data_mgr.h"

#include <QString>

struct ISlide;
namespace drawing {
class AbstractShape;
}

namespace beautify {

/// The tags of one shape or slide. Made for a question and forgotten; keeps the shape or slide alive no longer than
/// its owner does.
class SimpleTags {
public:
    virtual ~SimpleTags() = default;
    /// Empty counts as missing.
    QString value(const char *name, const QString &otherwise = {}) const;
    HRESULT setValue(const char *name, const QString &value) { return store(QLatin1String(name), value); }

protected:
    virtual HRESULT loadTags(IKTags **out, bool create) const = 0;

private:
    HRESULT store(const QString &name, const QString &value);
    IKTags *tags(bool create) const;

    mutable zbase::tv_stdptr<IKTags> m_tags;
};

class ShapeTags : public SimpleTags {
public:
    explicit ShapeTags(drawing::AbstractShape *shape) : m_shape(shape) { }

protected:
    HRESULT loadTags(IKTags **out, bool create) const override;

private:
    drawing::AbstractShape *m_shape;
};

class SlideTags : public SimpleTags {
public:
    explicit SlideTags(ISlide *slide) : m_slide(slide) { }

protected:
    HRESULT loadTags(IKTags **out, bool create) const override;

private:
    ISlide *m_slide;
};

/// What the tags say about the design that a shape or slide came with.
class WmTags {
public:
    explicit WmTags(SimpleTags *tags) : m_tags(tags) { }
    bool isBeautified() const;
    QString templateIndex() const; ///< empty when there is none
    /// What stands in a placeholder until people write.
    QString presetText() const;

private:
    SimpleTags *m_tags;
};

/// So many letters of the filler of that kind; 0 to 2 are prompts.
QString presetFillerText(int kind, int length);

}
