#pragma once
#include "core/drawing/background_shape.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape.h"
#include "core/store/atom_data.h"
#include "vyn/model/shapes/placeholder.h"

struct ISlideBase;

class VynIndividualShapeData final : public ZavAtomData {
public:
    Placeholder placeholder;
    bool isPlaceholder = false;

    bool isEqual(const ZavAtomData *other) const override;
    ZavAtomData *clone() const override { return new VynIndividualShapeData(*this); }
};

/// A single shape of a slide, layout, master or notes page.
///
/// As a placeholder it shows what it does not say itself as the matching placeholder of the slide that it follows does,
/// and that one in turn as its own; where the shape's style points into the theme, the theme comes first. The fetchers
/// find out what shows in the end.
class VynIndividualShape : public drawing::AbstractShape {
public:
    static std::atomic<int> s_class_type_counter;

    VynIndividualShape();
    ~VynIndividualShape() override;

    int getModelType() const override;
    ZavAtomPtr &getAtom(int index) override;
    int atomCount() const override { return 2; }

    bool isPlaceholder() const override { return data().isPlaceholder; }
    /// Null when the shape is none.
    const Placeholder *placeholder() const { return data().isPlaceholder ? &data().placeholder : nullptr; }
    const Placeholder &placeholderValue() const;
    PlaceholderType placeholderType() const { return placeholderValue().type(); }
    // These make the shape a placeholder when it is none.
    void setPlaceholderValue(const Placeholder &value);
    void setPlaceholderType(PlaceholderType type);
    void setPlaceholderSize(PlaceholderSizeType size);
    void setPlaceHolderIndex(uint32_t index);
    void setPlaceholderCustomPrompt(bool custom);
    void removePlaceholderValue();

    ISlideBase *getSlideBase() const;
    /// The placeholder that this one inherits from; null when it follows none.
    VynIndividualShape *follow() const;

    drawing::Geometry2D geometryFetcher() const;
    /// The first transform along the chain; null when nobody has one.
    const drawing::Transform2D *transform2DFetcher() const;
    drawing::FillFetcher fillFetcher() const;
    drawing::OutlineFetcher outlineFetcher() const;
    drawing::EffectListFeather effectsFetcher() const;
    drawing::EffectList effectsDataWithFollow() const;
    drawing::Scene3D Scene3DFetcher() const;
    drawing::Shape3D Shape3DFetcher() const;

    bool isVideoShape() const;
    bool isSoundShape() const;

    /// The text frame only shows the prompt of an empty placeholder.
    bool isInvalidTextFrame() const { return m_invalidTextFrame; }
    bool hasOnlyPrompt() const override;
    /// People's own photo doesn't lead where others want: see guest_links.h.
    void onContentChanged(bool isAll) override;
    /// A placeholder without a place of its own gets a copy of the inherited one, before it is moved or turned.
    void synTransform2dData();

    using AbstractShape::textFrame;
    drawing::AbstractTextFrame *textFrame() override;
    HRESULT GetTextFrame(IKTextFrame **out) override;
    AbstractModel *createTextFrame() override;
    HRESULT IsHaveMaster(int *out) override;
    bool isProtected() const override;

    void setOffset(const QPointF &offset) override;
    void setExtents(const QSizeF &extents) override;
    void setRotation(drawing::Angle rotation) override;
    void setHorizontalFlipped(bool flipped) override;
    void setVerticalFlipped(bool flipped) override;
    drawing::Geometry2D &mutableGeometry() override;

    using AbstractShape::canEditPoint;
    int canEditPoint() const override;
    bool canRotate() const override;
    bool canSetDefaultProp() const override;
    bool needSetJoinType() const override { return !isPlaceholder(); }
    QString getInnerEnglishName() const override;
    QString getInnerTranslateName() const override;
    QString getChartNameToSave(int n) const override;

private:
    const VynIndividualShapeData &data() const { return *m_shapeData.as<VynIndividualShapeData>(); }
    VynIndividualShapeData &edit(unsigned hint);
    Placeholder &editPlaceholder(unsigned hint);

    drawing::FillFetcher fillFetcher(drawing::FillType type) const;
    drawing::FillFetcher fillReferenceFetcher() const;
    drawing::FillFetcher fillReferenceFetcher(drawing::FillType type) const;
    drawing::OutlineFetcher outlineReferenceFetcher() const;

    ZavAtomPtr m_shapeData;
    bool m_invalidTextFrame = false;
};

/// A shape on a layout. The text of its placeholders formats what follows it.
class VynLayoutIndividualShape : public VynIndividualShape {
public:
    AbstractModel *createTextFrame() override;
};

/// The same on slide, notes and handout masters.
class VynMasterIndividualShape : public VynIndividualShape {
public:
    AbstractModel *createTextFrame() override;
};

/// The shape as a placeholder; null when it is none.
inline VynIndividualShape *asPlaceholder(drawing::AbstractShape *shape)
{
    return shape && shape->isPlaceholder() ? static_cast<VynIndividualShape *>(shape) : nullptr;
}
inline const VynIndividualShape *asPlaceholder(const drawing::AbstractShape *shape)
{
    return asPlaceholder(const_cast<drawing::AbstractShape *>(shape));
}

/// The background that a slide, master or layout has of its own.
class VynBackground : public drawing::BackgroundShape {
public:
    int getModelType() const override;
    int backGroundType() const override { return 1; }
    IKDrawingCanvas *GetCanvas() override;
};

/// Shows how many slides a handout takes: layout 1 to 6 is 1, 2, 3, 4, 6 and 9 frames.
class HandoutMasterBackgroundShape : public VynBackground {
public:
    int slideFrameLayout() const { return m_layout; }
    void setSlideFrameLayout(int layout) { m_layout = layout; }

private:
    int m_layout = 5;
};

class VynGroupShape : public drawing::GroupShape {
public:
    static std::atomic<int> s_class_type_counter;
    VynGroupShape() { ++s_class_type_counter; }
    ~VynGroupShape() override { --s_class_type_counter; }
    int getModelType() const override;
};

/// Removes the placeholders of a slide that hold nothing, except those of header and footer.
void removeEmptyPlaceholders(ISlideBase *slide);
