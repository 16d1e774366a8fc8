#include "vyn/ui/ribbon/text/font_name.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/drawing/theme.h"
#include "core/layer/application.h"
#include "core/layer/document.h"
#include "core/layer/view.h"
#include "core/text/font_table.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/commands/dispatch/selection.h"

namespace {
const KCommandRegistration<KxVynFontComboboxCommand, KxMainWindow> fontName(u"KxVynFontComboboxCommand");
}

bool KVynCmdFontPreviewer::endPreviewTrans()
{
    if (!KCmdFontPreviewer::endPreviewTrans())
        return false;
    if (IKVynView *view = selection::view())
        view->UpdateNow();
    return true;
}

void KxVynGalleryFontComboBox::updateThemeFonts()
{
    const auto slide = selection::slide();
    drawing::IThemeAgent *theme = slide ? slide->getThemeAgent() : nullptr;
    const drawing::ThemeFontScheme *fonts = theme ? theme->fontScheme() : nullptr;
    if (!fonts)
        return;
    model()->addHeader(tr("Theme Fonts"));
    const struct {
        const drawing::FontCollection &fonts;
        QString use;
    } entries[] = { { fonts->majorFont(), tr("Headings") }, { fonts->minorFont(), tr("Body") } };
    for (int i = 0; i < 2; ++i) {
        auto *item = new KxGalleryModelFontItem(model(), entries[i].fonts.latinFont().typeface, i);
        item->setDetail(entries[i].use);
        model()->addElement(item);
    }
}

QStringList KxVynGalleryFontComboBox::getDocumentFonts(IKDocument *document)
{
    QStringList names;
    const auto table = document ? document->service<IKFontTable>() : nullptr;
    for (int i = 0; table && i < table->Count(); ++i) {
        TxFontFamilyName family;
        if (SUCCEEDED(table->GetAt(i, &family)))
            names.append(family.name());
    }
    return names;
}

void KxVynFontComboboxCommand::update()
{
    // While fonts are tried out the box doesn't jump.
    if (isNeedUpdateCommand())
        KxFontComboboxCommand::update();
}

QWidget *KxVynFontComboboxCommand::createPocketWidget(QWidget *parent)
{
    auto *box = new KxVynGalleryFontComboBox(parent);
    initBox(box);
    registerService(box, item() ? item()->id : 0, true);
    return box;
}

bool KxVynFontComboboxCommand::simulateTrigger(KGalleryModelAbstractItem *item)
{
    const auto *font = qobject_cast<KxGalleryModelFontItem *>(item);
    if (!font)
        return false;
    setChosenFont(font->value());
    // At once: it has to lie inside the open step.
    run(OLECMDEXECOPT_DODEFAULT, this);
    return true;
}
