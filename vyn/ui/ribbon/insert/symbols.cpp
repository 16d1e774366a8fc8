// A choice of symbols that no keyboard has. They are typed into the text, so that they become part of what is written.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/command_widgets.h"
#include "core/app/dialog/symbol_dialog.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/layer/input.h"
#include "core/runtime/settings.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/insert/symbols.h"

#include <QCoreApplication>
#include <QPainter>

namespace {

// Keeps the whole symbol and not just its text, because a click needs the font and the character
// separately to insert and remember it.
class SymbolItem : public KGalleryModelAbstractItem {
public:
    SymbolItem(KGalleryAbstractModel *model, const KSymbol &symbol)
        : KGalleryModelAbstractItem(model)
        , symbol(symbol)
    {
        setText(symbol.text());
    }
    QSize sizeHint(ViewType) const override { return { px(32), px(32) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        painter->save();
        // A symbol without a font of its own is drawn in the font the painter already has.
        QFont font = symbol.font.isEmpty() ? painter->font() : QFont(symbol.font);
        font.setPixelSize(px(17));
        painter->setFont(font);
        painter->setPen(KAppSkin::instance()->colors().text);
        painter->drawText(rect, Qt::AlignCenter, text());
        painter->restore();
    }

    const KSymbol symbol;
};

class SymbolModel : public KGalleryAbstractModel {
public:
    using KGalleryAbstractModel::KGalleryAbstractModel;
    bool prepareItems() override
    {
        // The model is filled again after each time the gallery was hidden, so the old items must
        // go first or they would be doubled.
        clear();
        if (KxSettings().contains(QStringLiteral("RecentSymbols"))) { // until then the usual ones stand for them
            addHeader(QCoreApplication::translate("KxSymbolDlg", "Recently Used Symbols"));
            for (const KSymbol &symbol : recentSymbols())
                addElement(new SymbolItem(this, symbol));
        }
        addHeader(QCoreApplication::translate("KxSymbolDlg", "Common Symbols"));
        // The loop takes one UTF-16 unit at a time, so a symbol beyond U+FFFF would fall into two
        // halves. These 32 fill four rows of eight, and the empty font leaves the choice to the
        // text.
        for (const QChar symbol : QStringLiteral("\u20AC\u00A3\u00A5\u00A9\u00AE\u2122\u00B0\u00B5\u00B1\u00D7\u00F7\u2260\u2264\u2265\u2248\u221E"
                                                 "\u2190\u2191\u2192\u2193\u21D2\u2713\u2717\u2022\u2026\u2013\u2014\u00A7\u00B6\u03B1\u03B2\u03C0"))
            addElement(new SymbolItem(this, { {}, symbol.unicode() }));
        return true;
    }
    // Marking the model here lets a symbol just used appear among the recent ones at the next
    // opening, while the list stays still as long as it is shown.
    void on_galleryView_hide() override { setDirty(); }
};

class KxVynGallerySymbolCommand : public KxGalleryCommand {
public:
    KxVynGallerySymbolCommand(QObject *host, QObject *parent)
        : KxGalleryCommand(host, parent)
    {
        auto *model = new SymbolModel(nullptr, this);
        model->setColumns(8);
        setDataSource(model);
    }
    // The slide sorter is left out even when the document may be changed.
    void update() override { setEnabled(selection::view() && selection::activePaneKind() != SorterView && selection::mayChange()); }

protected:
    void onIndexClicked(int index) override
    {
        // The cast gives null for an element that is not a symbol as well as for a missing one, so
        // both are passed over.
        const auto *item = dynamic_cast<const SymbolItem *>(dataSource()->element(index));
        // Only a symbol that really got into the text is remembered.
        if (item && SUCCEEDED(insertSymbol(item->symbol.font, item->symbol.character)))
            rememberSymbol(item->symbol);
    }
};

const KCommandRegistration<KxVynGallerySymbolCommand, KxMainWindow> symbols(u"KxVynGallerySymbolCommand");

}
