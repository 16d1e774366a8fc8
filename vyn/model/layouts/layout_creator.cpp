/*
 * Turns plain descriptions into placeholder shapes on a page. BuildOneShape is the usual way in:
 * it creates the shape on the owner's tree, sets what kind of placeholder it is and where it
 * stands, and leaves the text to BuildTxBody. That one sets up the frame, writes level formats
 * through BuildLstStyle, and then inserts either a field or the prompt texts. A value of -1 or
 * null means that nothing is set, so whatever applies by default stays in force.
 */
#include "vyn/model/layouts/layout_creator.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/shape_face.h"
#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"
#include "core/store/block.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/text/text_fields.h"

using zav::KPropertyBagRef;
using zbase::tv_stdptr;

constexpr int kEnglish = 0x409;

VynIndividualShape *LayoutCreator::CreateShape(ISlideBase *owner, int position)
{
    return owner->getShapeTree()->createShapeForPlaceholder(0, position);
}

// Data and anchor are made by the page and then attached to the shape. The local pointers give up
// their references at the end.
void LayoutCreator::CreateClientData(drawing::AbstractShape *shape, ISlideBase *owner)
{
    tv_stdptr<IKPresClientData> data;
    owner->createClientData(shape, data.put());
    shape->AdviseClientData(data.get());
    tv_stdptr<IKClientAnchor> anchor;
    owner->createClientAnchor(shape, anchor.put());
    shape->AdviseClientAnchor(anchor.get());
}

// Starts from a fresh Placeholder and replaces the shape's whole value. Members left at -1
// therefore fall back to the defaults and don't keep what the shape had before.
void LayoutCreator::BuildPlaceholder(VynIndividualShape *shape, const Ph &ph)
{
    Placeholder value;
    if (ph.type != -1)
        value.setType(PlaceholderType(ph.type));
    if (ph.size != -1)
        value.setSize(PlaceholderSizeType(ph.size));
    if (ph.index != -1)
        value.setIndex(uint32_t(ph.index));
    if (ph.direction != -1)
        value.setDirection(drawing::DirectionType(ph.direction));
    shape->setPlaceholderValue(value);
}

VynIndividualShape *LayoutCreator::BuildOneShape(ISlideBase *owner, int id, const Ph &ph, const Xfrm *place,
    const TxBody &body)
{
    VynIndividualShape *shape = CreateShape(owner);
    if (id != -1)
        shape->setId(unsigned(id));
    BuildPlaceholder(shape, ph);
    // Without a place, the shape gets neither geometry nor position of its own.
    if (place) {
        shape->setPresetGeometry(drawing::ShapeRect);
        shape->setOffset({ place->x, place->y });
        shape->setExtents({ place->cx, place->cy });
    }
    BuildTxBody(shape, body, owner);
    return shape;
}

// ------------------------------------------------------------------------------------------------------------ text

static QVector<const WCHAR *> textsOf(const TxBody &body)
{
    static const NamedText levels[] = {
        "Click to edit Master text styles",
        "Second level",
        "Third level",
        "Fourth level",
        "Fifth level",
    };
    // Starts with null for each paragraph, which later means an empty one; footers stay that way.
    // Title and Subtitle write entry 0 and so need at least one paragraph, and Body may have at
    // most five, as many as there are level texts.
    QVector<const WCHAR *> texts(body.paragraphs);
    switch (body.kind) {
    case PhTextType::Title:
        texts[0] = NamedText("Click to edit Master title style").characters();
        break;
    case PhTextType::Subtitle:
        texts[0] = NamedText("Click to edit Master subtitle style").characters();
        break;
    case PhTextType::Body:
        for (int i = 0; i < texts.size(); ++i)
            texts[i] = levels[i].characters();
        break;
    default:
        break;
    }
    return texts;
}

// The reference that fromString returns is given back here, so callers have nothing to release.
static void putText(KPropertyBagRef &run, uint32_t id, const WCHAR *text)
{
    const ZVALUE block = KSharedBlock::fromString(text);
    run.set(id, block);
    KSharedBlock::unref(block);
}

static void addLanguages(KPropertyBagRef &run)
{
    // Asked once, at the first call; a language chosen later doesn't reach texts made afterwards.
    static const int language = _zav_GetCurrentLanguage();
    run.set(Chp::Language, language);
    if (language != kEnglish)
        run.set(Chp::AltLanguage, kEnglish);
}

/// A date that keeps itself up to date, or the number of the slide.
static void insertField(KTextStreamBase *text, PhTextType kind, KPropertyBagRef run, ISlideBase *owner)
{
    tv_stdptr<KPlaceholderFilter> field;
    if (kind == PhTextType::Date) {
        constexpr int ShortDate = 0x10;
        putText(run, Chp::FieldId, u"{BCC3A000-C561-4E16-BD46-AB9568EDFDC1}");
        run.set(Chp::FieldType, ShortDate);
        _TxCreateDateTime(0, 1, field.put());
    } else {
        putText(run, Chp::FieldId, u"{A7AEAEBD-1198-4338-96A9-9A2B7ADDB260}");
        run.set(Chp::FieldType, TxFieldSlideNumber);
        // Stays 0 if the page gives no id, so the field is never made with an undefined number.
        int slideId = 0;
        tv_stdptr<IKTextFilter> filter;
        owner->getSlideId(&slideId);
        owner->getPresentation()->getTextFilter(filter.put());
        _TxCreateSlideNum(slideId, filter.get(), field.put());
    }
    text->InsertPlaceholderRaw(0, field.get(), run.get());
}

void LayoutCreator::BuildTxBody(VynIndividualShape *shape, const TxBody &body, ISlideBase *owner)
{
    drawing::AbstractTextFrame *frame = shape->makeTextFrame();
    auto *text = dynamic_cast<KTextStreamBase *>(frame->ensureTextStream());
    if (!text)
        return;
    if (body.anchor != -1)
        frame->setTextAnchorType(drawing::TextAnchoringType(body.anchor));
    if (body.vertical != -1)
        frame->setVerticalType(drawing::TextVerticalType(body.vertical));
    if (body.autoFit != -1)
        frame->setAutoFit(drawing::TextAutoFit(body.autoFit));

    // Everything up to CloseIO is one bracket of changes. A return in between would leave it open,
    // which is why the test for a missing stream stands before it.
    text->StartIO(1);
    BuildLstStyle(text, body.style);
    KPropertyBagRef run(getDefaultTextPropTable());
    addLanguages(run);
    // The languages go onto what the stream already holds, its closing paragraph mark included.
    // ProgramMade is set after that and so reaches just the text that is inserted below.
    text->SetTextProp({ 0, text->GetLength() }, run.get(), TxMerge, 0, 0, nullptr);
    run.set(Chp::ProgramMade, 0);
    // With 0 paragraphs, even a date or slide number gets no field: it takes the other branch,
    // where the loop has nothing to do.
    if (body.paragraphs && (body.kind == PhTextType::Date || body.kind == PhTextType::SlideNumber)) {
        insertField(text, body.kind, run, owner);
    } else {
        const QVector<const WCHAR *> texts = textsOf(body);
        for (int i = 0; i < texts.size(); ++i) {
            if (i)
                text->InsertParagraph(text->GetLength() - 1);
            // New text goes in before the closing mark, the last character. In a stream of length
            // 33 the paragraph break goes in at 32, and start is worked out again afterwards
            // because the length has grown.
            const int start = text->GetLength() - 1;
            if (texts.at(i))
                text->InsertTextEx(start, 0, texts.at(i), int(wcslen(texts.at(i))), run.get(), 0);
            // The first paragraph is at level 0 already; the others get their index as level, so
            // the fifth has level 4.
            if (i) {
                KPropertyBagRef para(getDefaultParaPropTable());
                para.set(Pap::Level, i);
                text->SetParaProp({ start, 1 }, para.get(), TxMerge, 0, 0);
            }
        }
    }
    text->CloseIO(1);
}

void LayoutCreator::BuildLstStyle(KTextStreamBase *text, const LstStyle &style)
{
    const bool hasRun = style.fontSizes || style.bold || style.capitals != -1 || style.color;
    // Leaves before any style is created, so a text without formats doesn't get an empty style
    // sheet.
    if (!hasRun && style.alignment == -1 && !style.margins && !style.noBullets)
        return;
    if (!text->GetTextBoxStyles())
        text->CreateTextBoxStyles(_zav_GetDataLayer(text), 0);
    zav::KStyleSheet *sheet = nullptr;
    if (text->GetTextBoxStyles()->GetStyleSheet(TextTypeOther, &sheet) != S_OK)
        return;
    // Arrays are read at every level passed here. With firstLevelOnly that is just entry 0.
    for (int level = 0; level <= (style.firstLevelOnly ? 0 : TxMaxLevel); ++level) {
        zav::KStyle *para = sheet->ensureLevel(level, true);
        if (style.alignment != -1)
            para->setProperty(Pap::Alignment, style.alignment);
        if (style.margins) {
            // There are 635 EMU to a twip, so a margin of 457200 becomes 720 twips.
            para->setProperty(Pap::LeftIndent, TxIndent::twips(style.margins[level] / EmuPerTwip));
            para->setProperty(Pap::FirstIndent, TxIndent::twips(0));
        }
        if (style.noBullets)
            para->setProperty(Pap::ListType, TxNoList);
        // Skips before ensureLevel is asked for a character style that would stay empty.
        if (!hasRun)
            continue;
        zav::KStyle *run = sheet->ensureLevel(level, false);
        if (style.color) {
            const auto fill = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(*style.color)));
            // The static_cast comes first because it finds the IUnknown part of the object;
            // reinterpret_cast alone would not adjust the pointer.
            run->setProperty(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(fill.get())));
        }
        if (style.fontSizes)
            run->setProperty(Chp::FontSize, style.fontSizes[level]);
        if (style.bold)
            run->setProperty(Chp::Bold, 1);
        if (style.capitals != -1)
            run->setProperty(Chp::Capitals, style.capitals);
    }
}
