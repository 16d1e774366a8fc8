#pragma once
// Formats that go from one document to another.
#include "core/store/property_bag.h"
#include "core/text/text_styles.h"

struct IKFontTable;
struct IKPicBulletMgr;

/// Formats know fonts, and the pictures of bullets, by the numbers that these have in their document.
struct TxNumbering {
    IKFontTable *fonts = nullptr;
    IKPicBulletMgr *pictures = nullptr;
};

void renumberCharacters(zav::KPropertyBagRef &formats, const TxNumbering &from, const TxNumbering &to);
void renumberParagraph(zav::KPropertyBagRef &formats, const TxNumbering &from, const TxNumbering &to);
void renumber(TxListEntry &list, const TxNumbering &from, const TxNumbering &to);
void renumber(zav::KStyleSheet *sheet, const TxNumbering &from, const TxNumbering &to);
