/*
 * Lets text be read and changed through the general FormatTarget and FormatItem interfaces. A
 * target walks the runs or paragraphs of a TextTarget, or the shapes of a range, wraps each stop
 * in an item on the stack and hands it to the caller's visit. The items keep no formats
 * themselves: they read and write straight through the font, the paragraph or the frame property.
 * They hold raw pointers and references, so an item must not be kept after its visit returns. The
 * bullet colour functions serve the bullet items, and changeTextBox puts change notices around an
 * edit of an item's text box.
 */
#include "core/text/text_formats.h"

#include "core/drawing/api_factory.h"
#include "core/drawing/gradients.h"
#include "core/drawing/shape.h"
#include "core/layer/change_hints.h"
#include "core/text/text_frame_property.h"
#include "core/text/text_ids.h"

using namespace drawing;
using zbase::tv_stdptr;

namespace {

// Letters have their fill, outline, effects and colours per run, but 3-D look and scene are passed
// on to the frame, so setting them through one run changes them for every run in that frame.
class RunItem final : public FormatItem {
public:
    RunItem(IKTextFont *font, const TextPiece &run)
        : m_font(font)
        , m_run(run)
    {
    }

    bool isLetters() const override { return true; }
    Fill fill() override
    {
        // A null fill means that the font names none, and Text1 stands in for it. showFill relies
        // on this: letters without a fill of their own count as visible.
        const Fill fill = m_font->GetTextFill();
        return fill.isNull() ? Fill(Color(Color::Text1)) : fill;
    }
    /// Letters don't show the page's background.
    bool setFill(const Fill &fill) override { return fill.type() != FillBackground && SUCCEEDED(m_font->SetTextFill(fill)); }
    bool showFill(bool show) override
    {
        const Fill now = fill();
        // Writes only if the state differs. With show true and a fill of type FillNone the
        // comparison is true == false, so a revealed fill is set; with show true and a solid fill
        // nothing is written and the result is true. Writing goes through setFill, so a background
        // fill is refused here too.
        return show == (now.type() != FillNone) || setFill(show ? revealedFill(now, Fill(Color(Color::Text1))) : hiddenFill(now));
    }
    Outline line() override { return m_font->GetTextOutline(); }
    Outline ownLine() override
    {
        const auto *own = reinterpret_cast<const DlOutline *>(m_font->GetPropSelf(Chp::Outline));
        return own ? own->inner() : Outline();
    }
    bool setLine(const Outline &line) override { return SUCCEEDED(m_font->SetTextOutline(line)); }
    bool showLine(bool show) override
    {
        // Starts from line() and not from ownLine(), and only the fill is replaced. The rest of
        // the outline that the font reports is written back with it.
        Outline own = line();
        if (show == (own.fill().type() != FillNone))
            return true;
        own.setFill(show ? revealedFill(own.fill(), Fill(Color(Color::Text1))) : hiddenFill(own.fill()));
        return setLine(own);
    }
    EffectList effects() override { return m_font->GetTextEffects(); }
    bool setEffects(const EffectList &effects) override { return SUCCEEDED(m_font->SetTextEffects(effects)); }
    Color textColor(int kind) override
    {
        // Two kinds are told apart: ColorOfHighlight, and everything else, which is taken as the
        // underline. A property that is not there gives an empty Color.
        if (kind == ColorOfHighlight) {
            const auto *holder = reinterpret_cast<const DlFill *>(m_font->GetPropA(Chp::Highlight, nullptr));
            return holder ? holder->inner().color() : Color();
        }
        const auto *holder = reinterpret_cast<const DlTextUnderlineFill *>(m_font->GetPropA(Chp::UnderlineFill, nullptr));
        return holder ? holder->inner().fill.color() : Color();
    }
    bool setTextColor(int kind, const Color &color) override
    {
        if (kind == ColorOfHighlight) {
            // An empty colour is stored as Fill::No, an explicit "no highlight", instead of the
            // property being removed. The smart pointer gives up its reference when the block
            // ends, so the holder must not be used after that.
            const auto fill = zbase::adoptPtr(DlFill::NewInstance(color.isEmpty() ? Fill::No : Fill(color)));
            return SUCCEEDED(m_font->SetPropA(Chp::Highlight, reinterpret_cast<ZVALUE>(fill.get()), 0));
        }
        TextUnderlineFill underline;
        underline.fill = Fill(color);
        const auto fill = zbase::adoptPtr(DlTextUnderlineFill::NewInstance(underline));
        return SUCCEEDED(m_font->SetPropA(Chp::UnderlineFill, reinterpret_cast<ZVALUE>(fill.get()), 0));
    }
    // Bodies and scenes belong to the whole text.
    Shape3D shape3D() override { return m_run.frame()->shape3DProperties(); }
    bool setShape3D(const Shape3D &shape) override
    {
        // A null shape clears the property instead of storing an empty value; setScene keeps the
        // same rule.
        shape.isNull() ? m_run.frame()->resetShape3DProperties() : m_run.frame()->setShape3DProperties(shape);
        return true;
    }
    Scene3D scene() override { return m_run.frame()->textFrameScene3D(); }
    bool setScene(const Scene3D &scene) override
    {
        scene.isNull() ? m_run.frame()->resetTextFrameScene3D() : m_run.frame()->setTextFrameScene3D(scene);
        return true;
    }
    AbstractTextFrameProperty *textBox(bool) override { return m_run.frame(); }
    AbstractShape *host() override { return m_run.shape(); }

private:
    IKTextFont *m_font;
    // A reference, not a copy: the run has to outlive the item, which holds because visitor builds
    // the item inside the callback that receives the run.
    const TextPiece &m_run;
};

// Keeps its own TextTarget, so it can outlive the one it was made from. The reach is ignored: the
// text target alone decides which runs are visited, and m_atCaret matters only for changes.
class RunsTarget final : public FormatTarget {
public:
    RunsTarget(const TextTarget &text, AtCaret atCaret)
        : m_text(text)
        , m_atCaret(atCaret)
    {
    }

    bool read(FormatReach, const Visit &visit) override { return SUCCEEDED(m_text.readRuns(visitor(visit))); }
    bool change(FormatReach, const Visit &visit) override { return SUCCEEDED(m_text.changeRuns(visitor(visit), m_atCaret)); }
    AbstractModel *owner() override { return m_text.owner(); }

private:
    static TextTarget::FontVisit visitor(const Visit &visit)
    {
        // Turns the visitor's bool into an HRESULT: true gives S_OK, false S_FALSE. Both pass
        // SUCCEEDED, so a visitor's false is not in itself a failure to read and change. The
        // lambda refers to visit without copying it and must be used up within the call that
        // passed it in.
        return [&visit](IKTextFont *font, const TextPiece &run) {
            RunItem item(font, run);
            return visit(item) ? S_OK : S_FALSE;
        };
    }
    const TextTarget m_text;
    const AtCaret m_atCaret;
};

class TextBodyItem final : public FormatItem {
public:
    // The frame is looked up once, here, and may be null for a shape without text; the getters
    // then answer with empty values.
    explicit TextBodyItem(AbstractShape *shape)
        : m_shape(shape)
        , m_frame(shape->textFrameProperty())
    {
    }

    Shape3D shape3D() override { return m_frame ? m_frame->shape3DProperties() : Shape3D(); }
    bool setShape3D(const Shape3D &shape) override
    {
        // Having no text to change counts as success, so shapes without text in a mixed selection
        // don't make the whole change fail.
        if (!m_frame)
            return true;
        shape.isNull() ? m_frame->resetShape3DProperties() : m_frame->setShape3DProperties(shape);
        m_shape->notifyModelChanged(ChangeHint::ThreeD);
        return true;
    }
    Scene3D scene() override { return m_frame ? m_frame->textFrameScene3D() : Scene3D(); }
    bool setScene(const Scene3D &scene) override
    {
        if (!m_frame)
            return true;
        scene.isNull() ? m_frame->resetTextFrameScene3D() : m_frame->setTextFrameScene3D(scene);
        m_shape->notifyModelChanged(ChangeHint::ThreeD);
        return true;
    }
    AbstractShape *host() override { return m_shape; }

private:
    AbstractShape *m_shape;
    AbstractTextFrameProperty *m_frame;
};

class TextBodiesTarget final : public FormatTarget {
public:
    explicit TextBodiesTarget(IKShapeRange *range)
        : m_shapes(formatTargetOf(range))
    {
    }
    bool read(FormatReach, const Visit &visit) override
    {
        // Asks for the members whatever reach the caller passed, because text bodies belong to
        // single shapes. Items without a shape are passed over by returning true without calling
        // visit.
        return m_shapes->read(FormatReach::Members, [&](FormatItem &shape) {
            if (!shape.shape())
                return true;
            TextBodyItem item(shape.shape());
            return visit(item);
        });
    }
    AbstractModel *owner() override { return m_shapes->owner(); }

private:
    const FormatTargetPtr m_shapes;
};

/// A bullet as something that has a colour: its own, or that of the text behind it.
class BulletItem final : public FormatItem {
public:
    BulletItem(KTextParaBase *para, const TextPiece &where)
        : m_para(para)
        , m_where(where)
    {
    }
    Fill fill() override
    {
        const TextBulletColor own = bulletColorOf(m_para);
        // hasBuClr decides: a bullet with a colour of its own shows that, any other follows the
        // fill of the font at this place.
        return own.hasBuClr() ? Fill(own.color()) : m_where.font()->GetTextFill();
    }
    // Only the colour of the fill is kept, since a bullet stores a colour and not a fill.
    bool setFill(const Fill &fill) override { return SUCCEEDED(setBulletColor(m_para, TextBulletColor(fill.color()))); }
    AbstractShape *host() override { return m_where.shape(); }

private:
    KTextParaBase *m_para;
    const TextPiece &m_where;
};

// Works like RunsTarget, but stops once for each paragraph and not for each run, and has no caret
// rule to pass on.
class BulletsTarget final : public FormatTarget {
public:
    explicit BulletsTarget(const TextTarget &text)
        : m_text(text)
    {
    }
    bool read(FormatReach, const Visit &visit) override { return SUCCEEDED(m_text.readParas(visitor(visit))); }
    bool change(FormatReach, const Visit &visit) override { return SUCCEEDED(m_text.changeParas(visitor(visit))); }
    AbstractModel *owner() override { return m_text.owner(); }

private:
    static TextTarget::ParaVisit visitor(const Visit &visit)
    {
        return [&visit](KTextParaBase *para, const TextPiece &where) {
            BulletItem item(para, where);
            return visit(item) ? S_OK : S_FALSE;
        };
    }
    const TextTarget m_text;
};

}

FormatTargetPtr formatTargetOf(const TextTarget &text, AtCaret atCaret)
{
    return std::make_shared<RunsTarget>(text, atCaret);
}

FormatTargetPtr formatTargetOfBullets(const TextTarget &text)
{
    return std::make_shared<BulletsTarget>(text);
}

FormatTargetPtr formatTargetOfTextBodies(IKShapeRange *range)
{
    return std::make_shared<TextBodiesTarget>(range);
}

TextBulletColor bulletColorOf(KTextParaBase *para)
{
    const auto *holder = reinterpret_cast<const DlTextBulletColor *>(para->GetPropA(Pap::BulletColor, nullptr, nullptr));
    return holder ? holder->inner() : TextBulletColor();
}

HRESULT setBulletColor(KTextParaBase *para, const TextBulletColor &color)
{
    const auto holder = zbase::adoptPtr(DlTextBulletColor::NewInstance(color));
    // The colour is described by two properties that have to agree: this flag says whether the
    // paragraph has its own, the next one holds the value. Setting a colour without hasBuClr
    // therefore also turns the flag off.
    para->SetPropA(Pap::OwnBulletColor, color.hasBuClr(), 1);
    return para->SetPropA(Pap::BulletColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(holder.get())), 1);
}

// Any edit that moves text within its shape should go through here, since the notices must enclose
// it: the first goes out while the old layout still stands, the second once the new values are in.
// An item without a box never gets its callback called; one with a box but no host is changed
// without notices.
AbstractTextFrameProperty *changeTextBox(FormatItem &item, const std::function<void(AbstractTextFrameProperty &)> &change)
{
    AbstractTextFrameProperty *box = item.textBox(true);
    AbstractShape *host = box ? item.host() : nullptr; // outlines have none
    if (host)
        host->notifyModelChanging(ChangeHint::TextLayout);
    if (box)
        change(*box);
    if (host)
        host->notifyModelChanged(ChangeHint::TextLayout);
    return box;
}
