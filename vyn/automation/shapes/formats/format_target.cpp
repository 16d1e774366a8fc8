/*
 * Puts shapes, text runs and text bodies behind one FormatItem interface, so that code which reads
 * or changes a look needs no case for each kind. A target walks its objects anew at every read or
 * change, wraps each in an item on the stack and hands it to the visitor; the first answer but
 * S_OK ends the walk and goes back to the caller. Items hold bare pointers and must not outlive
 * their visit. The functions at the end create the targets, which callers see only as
 * FormatTarget.
 */
#include "vyn/automation/shapes/formats/format_target.h"

#include "core/base/ptr.h"
#include "core/drawing/api_factory.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/effect_format_imp.h"
#include "core/drawing/format_imp.h"
#include "core/layer/change_hints.h"
#include "core/text/text_frame.h"
#include "core/text/text_format_imp.h"
#include "core/text/text_range.h"
#include "vyn/api/framework/api_call.h"

using namespace drawing;
using zbase::tv_stdptr;

namespace {

// Setters that write to the shape itself must report it through changed(); those that go through
// fills() and lines() pass on the helper's answer instead.
class ShapeItem final : public FormatItem {
public:
    explicit ShapeItem(AbstractShape *shape)
        : m_shape(shape)
    {
    }

    Fill fill() override
    {
        // The flag wins over any stored fill, so each change of the fill has to keep it right.
        return m_shape->isBackgroundFillUsed() ? Fill(FillBackground) : fills()->_getFill(m_shape);
    }
    HRESULT setFill(const Fill &fill) override
    {
        // The flag is settled first. If it stayed on while a solid fill was set, fill() would go
        // on answering FillBackground.
        useBackground(fill.type() == FillBackground);
        return fills()->_setFill(m_shape, fill);
    }
    HRESULT showFill(bool show) override
    {
        // A background fill already shows, so there is nothing to do and the flag stays. Hiding
        // gets past this and clears the flag, as fill() would otherwise still answer
        // FillBackground.
        if (show && m_shape->isBackgroundFillUsed())
            return S_OK;
        useBackground(false);
        return fills()->_setFillVisible(m_shape, show);
    }
    Outline line() override { return lines()->_getLine(m_shape); }
    Outline ownLine() override { return lines()->_lineSelf(m_shape); }
    HRESULT setLine(const Outline &line) override
    {
        if (!line.isNull())
            return lines()->_setLine(m_shape, line);
        // A null outline can't go through _setLine here; the shape's own one is removed, and the
        // shape is then told directly.
        m_shape->removeOutline();
        return changed(ChangeHint::Outline);
    }
    HRESULT showLine(bool show) override { return lines()->_put_Visible(m_shape, show); }
    EffectList effects() override { return getShapeEffectListImp(m_shape)->_getEffects(m_shape); }
    HRESULT setEffects(const EffectList &effects) override
    {
        effects.isNull() ? m_shape->removeEffects() : m_shape->setEffects(effects);
        return changed(ChangeHint::Effects);
    }
    Shape3D shape3D() override { return getThreeDFormatImp(m_shape)->_getShape3D(m_shape); }
    HRESULT setShape3D(const Shape3D &shape) override
    {
        shape.isNull() ? m_shape->removeShape3D() : m_shape->setShape3D(shape);
        return changed(ChangeHint::ThreeD);
    }
    Scene3D scene() override { return getThreeDFormatImp(m_shape)->_getScene3D(m_shape); }
    HRESULT setScene(const Scene3D &scene) override
    {
        scene.isNull() ? m_shape->removeScene3D() : m_shape->setScene3D(scene);
        return changed(ChangeHint::ThreeD);
    }
    AbstractShape *shape() override { return m_shape; }
    AbstractShape *host() override { return m_shape; }

private:
    KFillFormat_Imp *fills() { return Imp_Helper::GetFillFormatImp(m_shape); }
    KLineFormat_Imp *lines() { return Imp_Helper::GetLineFormatImp(m_shape); }
    /// A flag of its own, as in files.
    void useBackground(bool use)
    {
        if (m_shape->isBackgroundFillUsed() != use)
            m_shape->setBackgroundFillUsed(use);
    }
    // Answers S_OK in every case, so that the walk goes on to the next shape.
    HRESULT changed(unsigned hint)
    {
        m_shape->notifyModelChanged(hint);
        return S_OK;
    }

    AbstractShape *m_shape;
};

// Keeps the range rather than its shapes and gathers them at each call. Changes run through read()
// too, since change() is inherited, so both pass over the same shapes.
class ShapesTarget final : public FormatTarget {
public:
    explicit ShapesTarget(IKShapeRange *range)
        : m_range(range)
    {
    }

    HRESULT read(FormatReach reach, const Visit &visit) override
    {
        QList<AbstractShape *> shapes;
        if (FAILED(_gatherShapes(m_range.get(), reach == FormatReach::Members ? GatherLeaves : GatherAsSelected, shapes)))
            return E_FAIL;
        // Form controls are formatted only when nothing else is selected.
        const bool ordinary = std::any_of(
            shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return !shape->isControlShape(); });
        // Set before the filter below: a range with one living shape that is passed over answers
        // S_OK without a visit. E_FAIL is left for ranges in which no shape has a document any
        // more.
        bool alive = false;
        for (AbstractShape *shape : qAsConst(shapes)) {
            if (!documentOf(shape))
                continue;
            alive = true;
            if (shape->hasGraphicData() || shape->isSlicerShape() || (ordinary && shape->isControlShape())
                || (shape->isWebExtensionHostShape() && !shape->isWebExtensionOsrHostShape()))
                continue;
            ShapeItem item(shape);
            const HRESULT hr = visit(item);
            // S_FALSE ends the walk just as an error does. Shapes visited before keep what was
            // done to them, as nothing is rolled back here.
            if (hr != S_OK)
                return hr;
        }
        return alive ? S_OK : E_FAIL;
    }
    IKDocument *document() override
    {
        // The first shape that still has a document decides; deleted ones before it are skipped.
        QList<AbstractShape *> shapes;
        _gatherShapes(m_range.get(), GatherAsSelected, shapes);
        for (const AbstractShape *shape : qAsConst(shapes)) {
            if (IKDocument *document = documentOf(shape))
                return document;
        }
        return nullptr;
    }
    IKShapeRange *shapes() override { return m_range.get(); }

private:
    const tv_stdptr<IKShapeRange> m_range;
};

// Lives for one visit of a run. shape() stays null and the 3-D setters keep answering E_NOTIMPL;
// the host is there for its colour scheme.
class RunItem final : public FormatItem {
public:
    RunItem(IKTextFont *font, AbstractShape *host)
        : m_font(font)
        , m_host(host)
    {
    }

    Fill fill() override { return m_font->GetTextFill(); }
    HRESULT setFill(const Fill &fill) override { return m_font->SetTextFill(fill); }
    HRESULT showFill(bool show) override
    {
        // Hiding writes Fill::No over the fill, so showing starts from Text1. A run that has a
        // fill is left as it is.
        if (!show)
            return m_font->SetTextFill(Fill::No);
        return fill().type() == FillNone ? m_font->SetTextFill(Fill(Color(Color::Text1))) : S_OK;
    }
    Outline line() override { return m_font->GetTextOutline(); }
    Outline ownLine() override { return Text_LineFormat_Imp::_txt_line_self(m_font); }
    HRESULT setLine(const Outline &line) override { return m_font->SetTextOutline(line); }
    HRESULT showLine(bool show) override
    {
        // Starts from the line that shows and replaces only its fill, so the other settings of the
        // outline are kept. With show true and a red outline, nothing is written and it stays red.
        Outline own = line();
        if (show == (own.fill().type() != FillNone))
            return S_OK;
        own.setFill(show ? Fill(Color(Color::Text1)) : Fill::No);
        return m_font->SetTextOutline(own);
    }
    EffectList effects() override { return m_font->GetTextEffects(); }
    HRESULT setEffects(const EffectList &effects) override { return m_font->SetTextEffects(effects); }
    Color textColor(int kind) override
    {
        // Any kind but ColorOfHighlight is read as the underline. The cast must fit the property
        // asked for: DlFill for highlights, DlTextUnderlineFill for underlines. A property that
        // isn't there gives a default Color.
        if (kind == ColorOfHighlight) {
            const auto *holder = reinterpret_cast<const DlFill *>(m_font->GetPropA(Chp::Highlight, nullptr));
            return holder ? holder->inner().color() : Color();
        }
        const auto *holder = reinterpret_cast<const DlTextUnderlineFill *>(m_font->GetPropA(Chp::UnderlineFill, nullptr));
        return holder ? holder->inner().fill.color() : Color();
    }
    HRESULT setTextColor(int kind, const Color &color) override
    {
        return Text_ColorFormat_imp::setColor(m_font, kind, -1, color);
    }
    AbstractShape *host() override { return m_host; }

private:
    IKTextFont *m_font;
    AbstractShape *m_host;
};

// Reading and changing use different run walkers, so change() is overridden here. The reach plays
// no part, as runs have no groups.
class TextTarget final : public FormatTarget {
public:
    TextTarget(const std::vector<IKTextRange *> &texts, AbstractShape *host)
        : m_texts(texts.begin(), texts.end())
        , m_host(host)
    {
    }

    HRESULT read(FormatReach, const Visit &visit) override { return walk(txReadRuns, visit); }
    HRESULT change(FormatReach, const Visit &visit) override { return walk(txChangeRuns, visit); }
    IKDocument *document() override { return documentOf(m_host.get()); }

private:
    HRESULT walk(HRESULT (*visitRuns)(IKTextRange *, const TxFontVisit &), const Visit &visit)
    {
        // Starting with E_FAIL keeps the loop from running at all when the host has no document or
        // there are no texts. If the second of three texts answers S_FALSE, the third isn't
        // visited and S_FALSE is returned.
        HRESULT hr = document() && !m_texts.empty() ? S_OK : E_FAIL;
        for (size_t i = 0; i < m_texts.size() && hr == S_OK; ++i) {
            hr = visitRuns(m_texts[i].get(), [&](IKTextFont *font) {
                RunItem item(font, m_host.get());
                return visit(item);
            });
        }
        return hr;
    }

    std::vector<tv_stdptr<IKTextRange>> m_texts;
    const ObjectRef<AbstractShape> m_host;
};

// The frame is fetched once and may be null; getters then answer a null part.
class TextBodyItem final : public FormatItem {
public:
    explicit TextBodyItem(AbstractShape *shape)
        : m_shape(shape)
        , m_frame(shape->textFrameProperty())
    {
    }

    HRESULT showFill(bool) override { return E_NOTIMPL; }
    HRESULT showLine(bool) override { return E_NOTIMPL; }
    Shape3D shape3D() override { return m_frame ? m_frame->shape3DProperties() : Shape3D(); }
    HRESULT setShape3D(const Shape3D &shape) override
    {
        // A shape without a text frame counts as done. An error would end the walk and leave the
        // shapes after it unchanged.
        if (!m_frame)
            return S_OK;
        shape.isNull() ? m_frame->resetShape3DProperties() : m_frame->setShape3DProperties(shape);
        m_shape->notifyModelChanged(ChangeHint::ThreeD);
        return S_OK;
    }
    Scene3D scene() override { return m_frame ? m_frame->textFrameScene3D() : Scene3D(); }
    HRESULT setScene(const Scene3D &scene) override
    {
        if (!m_frame)
            return S_OK;
        scene.isNull() ? m_frame->resetTextFrameScene3D() : m_frame->setTextFrameScene3D(scene);
        m_shape->notifyModelChanged(ChangeHint::ThreeD);
        return S_OK;
    }
    AbstractShape *host() override { return m_shape; }

private:
    AbstractShape *m_shape;
    AbstractTextFrameProperty *m_frame;
};

// Takes its filter and its E_FAIL rule from ShapesTarget. It asks for Members whatever the
// caller's reach, so texts inside groups are reached one by one.
class TextBodiesTarget final : public FormatTarget {
public:
    explicit TextBodiesTarget(IKShapeRange *range)
        : m_shapes(range)
    {
    }
    HRESULT read(FormatReach, const Visit &visit) override
    {
        return m_shapes.read(FormatReach::Members, [&](FormatItem &shape) {
            // shape() can't be null here, since ShapesTarget hands out nothing but ShapeItems.
            TextBodyItem item(shape.shape());
            return visit(item);
        });
    }
    IKDocument *document() override { return m_shapes.document(); }

private:
    ShapesTarget m_shapes;
};

}

// An item without a host gets a default interpreter.
SchemeColorInterpreter FormatItem::colors()
{
    return host() ? host()->colorScheme() : SchemeColorInterpreter();
}

FormatTargetPtr formatTargetOf(IKShapeRange *range)
{
    return std::make_shared<ShapesTarget>(range);
}

// The host also decides whether the target is alive: once it has no document, reads and changes
// answer E_FAIL, whatever became of the texts.
FormatTargetPtr formatTargetOf(const std::vector<IKTextRange *> &texts, AbstractShape *host)
{
    return std::make_shared<TextTarget>(texts, host);
}

FormatTargetPtr formatTargetOfTextBodies(IKShapeRange *range)
{
    return std::make_shared<TextBodiesTarget>(range);
}
