// Kinds of slides below the thumbnails, for people who add one after the other.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/runtime/downloads.h"
#include "vyn/application/application.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/ui/online/newslide/template_store.h"

#include <QPainter>

namespace {

// One row is one entry of the gallery, and its fields decide what a click does. A layout other
// than 0 is added by the command itself, a kind with text goes to the template store, and a row
// with neither, such as "More", asks the store for matches. Parts that a row leaves out are zero.
struct Kind {
    const char *name;
    int layout; ///< VySlideLayout; 0: the service has such slides
    const char *kind; ///< as the service calls it
    struct {
        int x, y, width, height;
    } parts[4]; ///< of the sign, on a page of 16 to 9
};
// The order of the rows sets the key tips, so a row put in between renumbers those after it.
constexpr Kind kBlank[] = {
    { QT_TRANSLATE_NOOP("KxVynNewSlidesGalleryModel", "Title and Content"), 2, "",
        { { 1, 1, 9, 1 }, { 1, 3, 14, 5 } } },
    { QT_TRANSLATE_NOOP("KxVynNewSlidesGalleryModel", "Title Slide"), 1, "", { { 3, 3, 10, 2 }, { 5, 6, 6, 1 } } },
    { QT_TRANSLATE_NOOP("KxVynNewSlidesGalleryModel", "Blank"), 12, "", {} },
};
constexpr Kind kContents[] = {
    { QT_TRANSLATE_NOOP("KxVynNewSlidesGalleryModel", "Cover"), 0, "cover",
        { { 0, 0, 6, 9 }, { 7, 3, 7, 2 }, { 7, 6, 4, 1 } } },
    { QT_TRANSLATE_NOOP("KxVynNewSlidesGalleryModel", "Catalog"), 0, "catalog",
        { { 1, 1, 3, 7 }, { 5, 2, 9, 1 }, { 5, 4, 9, 1 }, { 5, 6, 9, 1 } } },
    { QT_TRANSLATE_NOOP("KxVynNewSlidesGalleryModel", "Body"), 0, "body",
        { { 1, 1, 9, 1 }, { 1, 3, 6, 5 }, { 9, 3, 6, 5 } } },
    { QT_TRANSLATE_NOOP("KxVynNewSlidesGalleryModel", "Transition"), 0, "transition", { { 0, 3, 16, 3 } } },
    { QT_TRANSLATE_NOOP("KxVynNewSlidesGalleryModel", "Ending"), 0, "ending", { { 4, 3, 8, 2 }, { 0, 8, 16, 1 } } },
    { QT_TRANSLATE_NOOP("KxVynNewSlidesGalleryModel", "More"), 0, "",
        { { 4, 4, 1, 1 }, { 7, 4, 1, 1 }, { 10, 4, 1, 1 } } },
};

class KxVynNewSlidesGalleryModelItem : public KGalleryModelAbstractItem {
public:
    // The item keeps a reference and compares addresses, so kind has to be an element of kBlank or
    // kContents itself. A copy would belong to neither table and could be gone before the item is
    // painted.
    KxVynNewSlidesGalleryModelItem(KGalleryAbstractModel *model, const Kind &kind)
        : KGalleryModelAbstractItem(model)
        , kind(kind)
    {
        setText(QCoreApplication::translate("KxVynNewSlidesGalleryModel", kind.name));
        setDetail(text());
        const bool isBlank = &kind >= std::begin(kBlank) && &kind < std::end(kBlank);
        // The letter tells the table and the number the place in it, counted from 1: "Title
        // Slide", second in kBlank, gets L2, and "Body", third in kContents, gets C3.
        setProperty("keyTip", QStringLiteral("%1%2").arg(isBlank ? QLatin1Char('L') : QLatin1Char('C')).arg(1 + (isBlank ? &kind - kBlank : &kind - kContents)));
    }
    QSize sizeHint(ViewType) const override { return { px(96), px(80) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const KSkinColors &colors = KAppSkin::instance()->colors();
        const int unit = px(4);
        // At a scale of 1 a unit is 4 pixels, so the page measures 64 by 36 and leaves 16 on
        // either side of an item 96 wide.
        const QRect page(rect.left() + (rect.width() - 16 * unit) / 2, rect.top() + px(6), 16 * unit, 9 * unit);
        painter->fillRect(page, colors.field);
        // All four parts are gone through, as those not given have no width or height and leave no
        // mark. "Blank" therefore stays an empty page.
        for (const auto &part : kind.parts)
            painter->fillRect(page.left() + part.x * unit, page.top() + part.y * unit, part.width * unit,
                part.height * unit, colors.fieldBorder);
        KDrawHelper::drawBorder(painter, page, colors.secondary);
        // The name gets what is left below the page. In an item 80 high that starts at 0, the page
        // ends at 41, so the text begins at 43 and has 36 pixels, enough to wrap.
        KDrawHelpFunc::drawColorText(painter,
            QRect(rect.left(), page.bottom() + px(2), rect.width(), rect.bottom() - page.bottom() - px(2)),
            Qt::AlignCenter | Qt::TextWordWrap, text(), colors.text);
    }

    const Kind &kind;
};

class KxVynNewSlidesGalleryModel : public KGalleryAbstractModel {
public:
    explicit KxVynNewSlidesGalleryModel(QObject *parent)
        : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
    {
        setColumns(3);
    }
    bool prepareItems() override
    {
        clear();
        addHeader(QCoreApplication::translate("KxVynNewSlidesGalleryModel", "Blank Slides"));
        for (const Kind &kind : kBlank)
            addElement(new KxVynNewSlidesGalleryModelItem(this, kind));
        // Without an address for the service, the three blank kinds are the whole list. That still
        // counts as prepared.
        if (KDomainMgr::getInstance()->getDomainUrl(QStringLiteral("slides")).isEmpty())
            return true;
        addHeader(QCoreApplication::translate("KxVynNewSlidesGalleryModel", "Content Slides"));
        for (const Kind &kind : kContents)
            addElement(new KxVynNewSlidesGalleryModelItem(this, kind));
        return true;
    }
};

class KxVynNewSlidesGalleryCommand : public KxGalleryCommand {
public:
    KxVynNewSlidesGalleryCommand(QObject *host, QObject *parent)
        : KxGalleryCommand(host, parent)
    {
        setDataSource(new KxVynNewSlidesGalleryModel(this));
    }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        dataSource()->setDirty(); // the service can be set meanwhile
        return KxGalleryCommand::createExtendedWidget(parent);
    }
    // Answers with the layout of the last blank kind clicked, marked by the NewSlideOfLayout flag,
    // or with 0 as long as none was. Clicks on content kinds leave the number as it is.
    HRESULT Get(const GUID *, ULONG code, void *, void *out) override
    {
        return answerNumber(code, m_layout ? NewSlideOfLayout | m_layout : 0, out);
    }

protected:
    void onIndexClicked(int index) override
    {
        const auto *item = dynamic_cast<KxVynNewSlidesGalleryModelItem *>(dataSource()->element(index));
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        // Elements of another type, such as a header, fail the cast and end here, as does a click
        // without an active presentation.
        if (!item || !presentation)
            return;
        if (item->kind.layout) {
            // Has to be set before click(), since Get reads the layout from this field and would
            // otherwise answer with the previous one.
            m_layout = item->kind.layout;
            click();
        } else if (*item->kind.kind) {
            KTemplateStore::instance()->insertKind(QLatin1String(item->kind.kind));
        } else {
            KTemplateStore::instance()->askForMatches(presentation);
        }
    }

private:
    int m_layout = 0;
};

const KCommandRegistration<KxVynNewSlidesGalleryCommand, KxMainWindow> newSlides(u"KxVynNewSlidesGalleryCommand");

}
