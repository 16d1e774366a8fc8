/*
 * Translates the numbers of fonts and bullet pictures in formats from one document's tables to
 * another's. The overload for a style sheet goes through its levels and uses the other three
 * functions for characters, paragraphs and lists. Where a table is missing, or both documents
 * share one, the numbers stay as they are.
 */
#include "core/text/style_transfer.h"

#include "core/drawing/blip.h"
#include "core/drawing/dl_values.h"
#include "core/text/font_table.h"
#include "core/text/text_frame.h"

void renumberCharacters(zav::KPropertyBagRef &formats, const TxNumbering &from, const TxNumbering &to)
{
    if (!formats || !from.fonts || !to.fonts || from.fonts == to.fonts)
        return;
    for (const uint32_t slot : { Chp::FontLatin, Chp::FontAsian, Chp::FontComplex, Chp::FontSymbol, Chp::ShareHint }) {
        // Just the values that this bag sets itself are translated; inherited ones must not become
        // its own.
        const ZVALUE *own = formats->ownValue(slot);
        const int id = own ? translatedFont(int(*own), from.fonts, to.fonts) : -1;
        if (own && id != int(*own))
            formats.set(slot, id);
    }
}

void renumberParagraph(zav::KPropertyBagRef &formats, const TxNumbering &from, const TxNumbering &to)
{
    const ZVALUE *own = formats ? formats->ownValue(Pap::BulletFont) : nullptr;
    const auto *bullet = own ? reinterpret_cast<drawing::DlTextBulletFont *>(*own) : nullptr;
    // Here the number sits in an object that the value points to, so a new number takes a new
    // object. -1 stands for no font and is left alone.
    const int old = bullet && bullet->hasInner() ? bullet->inner().fontID() : -1;
    const int id = old >= 0 && from.fonts && to.fonts && from.fonts != to.fonts ? translatedFont(old, from.fonts, to.fonts) : old;
    if (id == old)
        return;
    const auto font = zbase::adoptPtr(drawing::DlTextBulletFont::NewInstance(drawing::TextBulletFont(id)));
    formats.set(Pap::BulletFont, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(font.get())));
}

void renumber(TxListEntry &list, const TxNumbering &from, const TxNumbering &to)
{
    zbase::tv_stdptr<IKBlipAtom> picture;
    // The new number is taken over after both calls have succeeded; if either fails, the entry
    // keeps its old one.
    int index = -1;
    if (list.picture >= 0 && from.pictures && to.pictures && from.pictures != to.pictures
        && SUCCEEDED(from.pictures->GetBlip(list.picture, picture.put())) && SUCCEEDED(to.pictures->AddBlip(picture.get(), &index)))
        list.picture = index;
}

void renumber(zav::KStyleSheet *sheet, const TxNumbering &from, const TxNumbering &to)
{
    for (int level = 0; level <= TxMaxLevel; ++level) {
        for (const bool isPara : { false, true }) {
            zav::KStyle *style = sheet->level(level, isPara);
            if (!style)
                continue;
            zav::KPropertyBagRef formats(style->bag());
            (isPara ? renumberParagraph : renumberCharacters)(formats, from, to);
            // formats is a reference of its own, so the bag that it holds after the change is
            // handed back to the style.
            style->SetPropertyBag(formats.get());
            if (const TxListEntry *own = style->list()) {
                // The style gives its list entry as const, so a copy is changed and set.
                TxListEntry list = *own;
                renumber(list, from, to);
                style->setList(list);
            }
        }
    }
}
