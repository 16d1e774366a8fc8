/*
 * Carries the effects of a picture, and the link to the picture as it was before them, between an
 * a:ext element and a PictureLayer. Reading goes down from the extension to imgLayer, finds the
 * kind of each effect element in the table of pictureEffectKinds() and appends the result to the
 * layer; writing walks the layer's effects in the same order. Both directions share that table for
 * names, units and usual values, so an attribute left out on writing comes back as the usual value
 * on reading.
 */
#include "core/markup/dml_picture_effects.h"

#include "core/drawing/picture_effect.h"

#include <cmath>

using namespace drawing;
using namespace xml::literals;

namespace dml {

// Other programs expect a photo of a format that only they write. Any other original is for us alone.
static const QLatin1String kForAll("{BEBA8EAE-BF5A-486C-A8C5-ECC9F3942E4B}"), kOwn("{6F0A6C1B-2C5E-4D0B-9C0F-7B5E51D2A3C4}");

static PictureEffect *readEffect(xml::Reader &xml)
{
    // The table holds element names as they are written, with a prefix of four characters, while
    // localName() comes without one.
    constexpr int Prefix = 4;
    for (const PictureEffectKind &kind : pictureEffectKinds()) {
        if (xml.localName() != kind.element + Prefix)
            continue;
        auto effect = std::make_unique<PictureEffect>(kind);
        for (size_t i = 0; i < kind.parameters.size(); ++i) {
            const PictureEffectKind::Parameter &parameter = kind.parameters[i];
            // Files hold the value times its unit. With a unit of 1000 and a usual value of 50, a
            // missing attribute gives 50000 / 1000 = 50.
            effect->setParaValue(int(i), xml.number(xml::nameCode(parameter.attribute), parameter.usual * parameter.unit) / parameter.unit);
        }
        // Children of the effect aren't interpreted: their markup is collected as text and goes
        // out again unchanged.
        for (xml::Children mark(xml); mark.next();)
            effect->marks += xml.fragment();
        return effect.release();
    }
    return nullptr;
}

bool readImageLayer(xml::Reader &xml, PictureLayer &layer, QString *original)
{
    const QString uri = xml.string("uri"_x);
    // Leaves before anything is touched, so the caller can still treat the extension as one of
    // another kind.
    if (uri != kForAll && uri != kOwn)
        return false;
    for (xml::Children properties(xml); properties.next();) {
        for (xml::Children child(xml); child.next();) {
            if (xml.name() != "imgLayer"_x)
                continue;
            *original = xml.relation("embed"_x);
            for (xml::Children effect(xml); effect.next();) {
                const bool isVisible = xml.boolean("visible"_x, true);
                for (xml::Children kind(xml); kind.next();) {
                    if (PictureEffect *read = readEffect(xml)) {
                        read->isVisible = isVisible;
                        layer.mutableEffects().append(read);
                    }
                }
            }
        }
    }
    return true;
}

void writeImageLayer(WriteContext &c, const PictureLayer &layer)
{
    // The layer must have its blip atom here: its type chooses the uri, and it is the target of
    // the relationship.
    IKBlipAtom *original = layer.blipAtom();
    xml::Writer &out = c.xml;
    out.start("a:ext").attribute("uri", original->type() == BlipWdp ? kForAll : kOwn);
    out.start("a14:imgProps").attribute("xmlns:a14", "http://schemas.microsoft.com/office/drawing/2010/main");
    out.start("a14:imgLayer").attribute("r:embed", c.relate(original));
    const Effects effects = layer.effects();
    for (int i = 0; i < effects.count(); ++i) {
        const auto &effect = static_cast<const PictureEffect &>(*effects.item(i));
        out.start("a14:imgEffect");
        if (!effect.isVisible)
            out.attribute("visible", false);
        out.start(effect.kind.element);
        for (size_t n = 0; n < effect.values.size(); ++n) {
            const PictureEffectKind::Parameter &parameter = effect.kind.parameters[n];
            // Rounded because products of doubles may fall just short: 0.29 * 100 is a little less
            // than 29, and a plain cast would write 28.
            if (effect.values[n] != parameter.usual)
                out.attribute(parameter.attribute, int64_t(std::llround(effect.values[n] * parameter.unit)));
        }
        if (!effect.marks.isEmpty())
            out.raw(effect.marks);
        out.end();
        out.end();
    }
    out.end();
    out.end();
    out.end();
}

}
