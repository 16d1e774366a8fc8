#include "vyn/io/content/timing_source.h"

#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/io/content/export_env.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

/// Old files count characters where ours name paragraphs.
static void bindToCharacters(MarkupElement *timing, ISlideBase *page)
{
    timing->visit([page](MarkupElement &target) {
        MarkupElement *place = target.name == "p:spTgt" ? target.child("p:txEl") : nullptr;
        const MarkupElement *range = place ? place->child("p:pRg") : nullptr;
        drawing::AbstractShape *shape = range ? page->getShapeTree()->find(unsigned(target.number("spid"))) : nullptr;
        const auto *text = shape && shape->hasTextFrame() ? dynamic_cast<const KTextStreamBase *>(shape->textFrame()->textstream()) : nullptr;
        if (!text)
            return;
        const int first = int(range->number("st")), last = int(range->number("end"));
        int start = 0, number = 0, from = 0, to = 0;
        for (const TxPara &paragraph : text->data().paras) {
            from = number == first ? start : from;
            start += paragraph.length;
            to = number++ <= last ? start : to;
        }
        place->children.clear();
        place->add({ "p:charRg" }).set("st", from).set("end", to);
    });
}

void writeTiming(KVynExportEnv &env, KContentWriter &out, ISlideBase *page)
{
    const KEzuOperation timing(page);
    MarkupElement markup = timing.markup();
    if (markup.name.isEmpty())
        return;
    bindToCharacters(&markup, page);
    KAttributes list;
    list.addBytes(content::Bytes, markup.write());
    markup.visit([&](const MarkupElement &element) {
        if (element.name != "p:audio")
            return;
        const MarkupElement *file = element.find("p:sndTgt");
        const SlideSound sound = file ? keptSound(element, timing.parts()) : SlideSound();
        if (sound.kind != SlideSound::Plays)
            return;
        KAttributes *entry = out.appendNewAttributes();
        entry->addString(content::Name, file->value("r:embed")).addInt(content::Index, env.registerSound(sound.data, sound.name));
        list.addPointer(content::TimingSound, entry);
    });
    out.element(content::Timing, list);
}
