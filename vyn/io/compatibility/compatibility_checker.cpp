/*
 * Walks the masters, their layouts and the slides of a presentation and collects what older
 * programs lose or show only as pictures, as lines of text for people. check drives a single Walk,
 * which goes from page to shape to text to run, and each test ends in note, which files the page
 * number under the feature. The shapes noted on the way are remembered, because the later tests
 * for pictures and animations depend on them. The findings are sorted by feature, so the lines
 * come out grouped under two headings.
 */
#include "vyn/io/compatibility/compatibility_checker.h"

#include "core/drawing/data_mgr.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/effect.h"
#include "core/drawing/flushers.h"
#include "core/drawing/group_shape.h"
#include "core/markup/document_passwords.h"
#include "core/runtime/texts.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream_face.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/io/compatibility/animation_compatibility.h"
#include "vyn/io/content/export_client.h"
#include "vyn/io/content/old_sound.h"
#include "vyn/io/content/table_picture.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/text/text_frame.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/cell_text.h"
#include "vyn/tables/model/table_graphic.h"

#include <map>
#include <set>

using namespace drawing;
using zbase::tv_stdptr;

namespace {

// The values are indexes into kTexts, keys of the findings and thereby the order of the lines, so
// a new one needs its text at the same place. Whatever stands from SmartArt on is reported as
// uneditable, whatever stands before it as lost.
enum Feature {
    Media, Transition, Animation, Section, ModifyPassword, TextBox, TextFormat, SmartArt, Chart, InkDrawing, Formula, StrikeThrough, VerticalText, DeepIndent, Look,
    Replaced, Features
};

/// What comes first gets lost, the rest stays as a picture of itself.
constexpr Feature FirstUneditable = SmartArt;
const NamedText kTexts[Features] = {
    "Disabled audio or video",
    "Slide transition loss",
    "Animation loss",
    "Section loss",
    "The password to modify: other programs won't ask for it",
    "Default/Custom text box",
    "Letter spacing, highlights, special underlines, columns of text",
    "SmartArt",
    "Charts",
    "Ink",
    "Formulas",
    "Strokethrough text",
    "Vertical text",
    "Paragraphs of 6 to 9 levels",
    "Pictures, text, shapes, or tables with these effects:\nfill, shadow, reflection, glow, soft edge, 3D rotation, transfer",
    "Other objects that become pictures",
};
const NamedText kLost { "Data loss:" };
const NamedText kUneditable { "Data uneditable when using older app version:" };
const NamedText kMaster { "Master" };
// The largest number, so that the set sorts masters and layouts behind the slides.
constexpr int OnMaster = INT_MAX;

class Walk {
public:
    void page(ISlideBase *page, int number);
    std::map<int, std::set<int>> findings; ///< slides by feature

private:
    // Files the current page and the current shape, so m_number and m_shape have to be set before
    // a test. A feature found ten times on a page is one entry, as the numbers form a set.
    void note(Feature feature, bool isThere)
    {
        if (!isThere)
            return;
        findings[feature].insert(m_number);
        if (feature != TextFormat) // its letters stay what they are
            m_changed.insert(m_shape);
    }
    void shape(AbstractShape *shape);
    void text(AbstractTextFrame *frame);
    void look(AbstractShape *shape);
    void run(KTextFontBase &font, bool isArt);

    int m_number = 0;
    IThemeAgent *m_theme = nullptr;
    const AbstractShape *m_shape = nullptr; ///< that is looked at
    std::set<const AbstractShape *> m_changed; ///< shapes that older programs see otherwise
};

bool hasNewEffects(const EffectList &effects)
{
    return !effects.isNull()
        && (effects.hasInnerShadow() || effects.hasGlow() || effects.hasSoftEdges() || effects.hasReflection());
}

/// A film or sound that isn't in a file of its own, or only a part of it. Older programs play wave files alone.
bool isMediumLost(AbstractShape *shape)
{
    IKExObjAtom *medium = shape->hasMedia() ? shape->media() : nullptr;
    // A medium with data of its own is lost unless soundForOldPrograms has something for it; one
    // without data is lost only when a part was cut off.
    return medium && (medium->data() ? !soundForOldPrograms(medium) : !mediaCutOf(medium).isWhole());
}

bool isRoundGradient(const Fill &fill) { return fill.type() == FillGradient && fill.shadeType() == ShadeCircle; }

/// Older programs know word art with plain gradients; other text has one colour and no outline there.
void Walk::run(KTextFontBase &font, bool isArt)
{
    const Fill fill = innerOf<DlFill>(font.GetPropA(Chp::TextColor, nullptr));
    const Outline line = innerOf<DlOutline>(font.GetPropA(Chp::Outline, nullptr));
    if (isArt) {
        note(Look, isRoundGradient(fill) || (!line.isNull() && line.fill().type() == FillGradient));
    } else {
        note(Look, !fill.isNull() && fill.type() != FillNone && (fill.type() != FillSolid || fill.color().opacity() < 1));
        note(Look, !line.isNull() && !line.fill().isNull() && line.fill().type() != FillNone);
        note(StrikeThrough, font.GetPropA(Chp::Strike, nullptr));
        const Fill behind = innerOf<DlFill>(font.GetPropA(Chp::Highlight, nullptr));
        note(TextFormat, font.GetPropA(Chp::Spacing, nullptr) || font.GetPropA(Chp::Underline, nullptr) > TxUnderlineSingle
                || (!behind.isNull() && behind.type() != FillNone));
    }
    note(Look, hasNewEffects(innerOf<DlEffectList>(font.GetPropA(Chp::Effects, nullptr))));
}

void Walk::text(AbstractTextFrame *frame)
{
    // Levels count from 0, so 0 to 4 are the five old ones and 5 is the sixth.
    constexpr int OldLevels = 5;
    AbstractTextStream *stream = frame ? frame->textstream() : nullptr;
    const auto *ownFrame = dynamic_cast<VynTextFrame *>(frame);
    const bool isKnownBox = ownFrame && ownFrame->textBoxType() != TextBoxType::None;
    // A text with a length below 2 counts as empty and is skipped, except word art and boxes with
    // a type, which are looked at even then.
    if (!stream || (stream->GetLength() < 2 && !frame->fromWordArt() && !isKnownBox))
        return;
    const bool isArt = frame->fromWordArt();
    note(TextBox, isKnownBox);
    note(Formula, frame->isMath());
    note(Look, !isArt && frame->textShapeType() != TextNoShape);
    note(Look, frame->testTextFrameScene3D() && (!isArt || hasUnSupportScene3D(frame->textFrameScene3D())));
    note(Look, frame->testShape3DProperties() && (!isArt || hasUnSupportShape3D(frame->shape3DProperties())));
    note(VerticalText, !isVerticalTypeSupport(frame->verticalType()));
    note(TextFormat, !isArt && frame->column() > 1);
    // A text has one ruler: all paragraphs of a level begin at the same place.
    std::map<int, std::pair<ZVALUE, ZVALUE>> indents;
    for (int i = 0; i < stream->GetParaCount(); ++i) {
        tv_stdptr<KTextParaBase> para;
        if (FAILED(stream->GetCurTextPara(i, para.put(), nullptr)) || !para)
            continue;
        const int level = int(para->GetPropA(Pap::Level, nullptr, nullptr));
        const std::pair<ZVALUE, ZVALUE> own { para->GetPropA(Pap::LeftIndent, nullptr, nullptr), para->GetPropA(Pap::FirstIndent, nullptr, nullptr) };
        // emplace leaves an entry that is there, so the first paragraph of a level sets the
        // indents and later ones are held against them: at level 0, left indents of 0 and then 20
        // note the second paragraph. Deep levels are noted without being entered.
        note(DeepIndent, !isArt && (level >= OldLevels || indents.emplace(level, own).first->second != own));
    }
    for (int i = 0; i < stream->GetSpanCount(); ++i) {
        tv_stdptr<KTextFontBase> font;
        if (SUCCEEDED(stream->GetCurTextFont(i, font.put(), nullptr)) && font)
            run(*font, isArt);
    }
}

void Walk::look(AbstractShape *shape)
{
    if (const auto *single = dynamic_cast<VynIndividualShape *>(shape)) {
        note(Look, isRoundGradient(single->fillFetcher().getFill()));
        note(Look, hasNewEffects(single->effectsFetcher().effects()));
        note(Look, hasUnSupportLine(single->outlineFetcher().getCombinedOutLine()));
        note(Look, hasUnSupportScene3D(single->Scene3DFetcher()) || hasUnSupportShape3D(single->Shape3DFetcher()));
        return;
    }
    // Older programs know no look of whole groups.
    note(Look, shape->hasFillProp() || !shape->effectsProp().isEmpty());
    note(Look, shape->hasOutlineProp() && hasUnSupportLine(shape->outlineProp()));
    note(Look, hasUnSupportScene3D(shape->scene3D()) || hasUnSupportShape3D(shape->shape3D()));
}

void Walk::shape(AbstractShape *shape)
{
    m_shape = shape;
    note(Chart, shape->hasChart());
    note(InkDrawing, shape->hasInk());
    if (shape->isOleObjectShape() || shape->hasChart() || shape->hasInk())
        return;
    if (shape->isGroupShape()) {
        auto *group = static_cast<GroupShape *>(shape);
        for (int i = 0; i < group->childCount(); ++i)
            this->shape(group->childAt(i));
        // The children have set m_shape to themselves, so it goes back to the group before the
        // group's own look is noted.
        m_shape = shape;
        note(SmartArt, shape->hasSmartArt());
        look(shape);
        return;
    }
    m_shape = shape;
    note(Media, isMediumLost(shape));
    note(SmartArt, shape->hasSmartArt());
    if (auto *table = shape->hasTable() ? dynamic_cast<objtable::TableGraphic *>(shape->getGraphicData()) : nullptr) {
        note(Look, !table->effects().isEmpty());
        for (int row = 0; row < table->getRowCount(); ++row) {
            // m_shape remains the table, so a finding in the text of one cell marks the whole
            // table as changed.
            for (int column = 0; column < table->getColCount(); ++column)
                text(table->cellAt(row, column)->textFrame());
        }
        // Comes last because it is for what no other test has named: a table that is already in
        // m_changed isn't noted again as a picture. A finding of TextFormat doesn't stand in the
        // way, since note leaves it out of that set.
        note(Replaced, !m_changed.count(shape) && expAsPicture(table, m_theme));
        return;
    }
    look(shape);
    text(shape->textFrame());
    note(Replaced, !m_changed.count(shape) && isShownAsPicture(shape));
}

void Walk::page(ISlideBase *page, int number)
{
    m_number = number;
    m_theme = page->getThemeAgent();
    VynShapeTree *tree = page->getShapeTree();
    for (int i = 0; tree && i < tree->childCount(); ++i)
        shape(tree->childAt(i));
    // The notes on the page itself must not mark the last shape as changed, as isChanged reads
    // that set right below.
    m_shape = nullptr;
    note(Transition, slideTransition(page).effect > TransitionEffect::LastInOldFiles);
    // Needs the shapes of the page to be walked first: an animated paragraph counts as new only if
    // its shape is in m_changed by now.
    const auto isChanged = [this](const AbstractShape *shape) { return m_changed.count(shape) != 0; };
    note(Animation, KAnimCompatibilityHelper::hasP14Anim(page) || KAnimCompatibilityHelper::needExportAnimation12(page, isChanged));
}

// Lines without places are headings, so a feature of the whole document, with an empty set, gets a
// space. Slides 1 and 4 and a master give "1, 4, Master".
QString slideListText(const std::set<int> &slides)
{
    QStringList places;
    for (const int slide : slides)
        places.append(slide == OnMaster ? kMaster.text() : QString::number(slide));
    return places.isEmpty() ? QStringLiteral(" ") : places.join(QLatin1String(", "));
}

}

std::vector<KCompatibilityChecker::Line> KCompatibilityChecker::check(IPresentation *presentation)
{
    Walk walk;
    auto *document = dynamic_cast<KPresentation *>(presentation);
    if (!document)
        return {};
    // Remains 1 if the call doesn't set it. With a first number of 5 the third slide is reported
    // as 7.
    int first = 1;
    document->pageSetup()->getFirstSlideNumber(&first);
    for (int i = 0; IMaster *master = document->designs()->masterItem(i); ++i) {
        walk.page(master, OnMaster);
        for (int n = 0; n < master->followLayoutCount(); ++n)
            walk.page(master->followLayout(n), OnMaster);
    }
    for (int i = 0; ISlide *slide = document->slides()->item(i); ++i)
        walk.page(slide, first + i);
    tv_stdptr<ISections> sections;
    // Sections and the password belong to no page: indexing the map makes an entry with an empty
    // set, which is enough for a line.
    if (SUCCEEDED(document->getSections(sections.put())) && sections && sections->getCount() > 0)
        walk.findings[Section];
    const auto passwords = passwordsOf(document);
    if (passwords && passwords->hasModifyPassword())
        walk.findings[ModifyPassword];

    std::vector<Line> lines;
    // Neither 0 nor 1, so the first finding gets a heading. As the map is sorted, the value
    // changes at most once more and no heading appears twice.
    int group = -1;
    for (const auto &[feature, slides] : walk.findings) {
        const int own = feature >= FirstUneditable;
        if (own != group)
            lines.push_back({ (own ? kUneditable : kLost).text(), {} });
        group = own;
        lines.push_back({ kTexts[feature].text(), slideListText(slides) });
    }
    return lines;
}
