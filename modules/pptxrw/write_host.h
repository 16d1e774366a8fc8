#pragma once
#include "core/markup/shape_markup.h"
#include "core/markup/slide_ways.h"
#include "modules/pptxrw/table_style_list.h"
#include "vyn/tables/markup/table_markup.h"

#include <map>
#include <unordered_map>

class KPresentation;
struct IKActionSettingImpl;
struct IKExObjAtom;
struct ISlideBase;

namespace pptxrw {

/// The parts and numbers that pages get in the file that is written.
class PageNames {
public:
    struct Page {
        QString part;
        uint32_t id = 0;
    };
    void insert(ISlideBase *page, const Page &place);
    const Page *find(ISlideBase *page) const; ///< null for pages that are not written
    const Page *findSlide(int number) const;
    /// Empty for slides that are not written.
    QString slidePart(int number) const;
    /// The page that was read from that part.
    const Page *findOrigin(const opc::Package *package, const QString &part) const;

    QHash<QString, int> showIds; ///< of custom shows, by name
    /// For pages that go to other open presentations: the one that they come from. Links to what stays behind work there.
    KPresentation *source = nullptr;
    bool isForAnySlides = false; ///< only compared, with pages of presentations whose slides have other numbers
    bool isWithoutPage = false; ///< shapes or words go alone: another page may have other macros of the same names
    bool isInMemory = false; ///< no file: see SlideNumbers::inMemory

private:
    std::unordered_map<ISlideBase *, Page> m_pages;
    QHash<int, ISlideBase *> m_slides;
    std::map<std::pair<const opc::Package *, QString>, ISlideBase *> m_origins;
};

/// The counterpart of ReadHost.
class WriteHost : public dml::WriteHost, public objtable::TableStyleKeeper, public dml::SlideWays, public dml::PictureDrawer {
public:
    WriteHost(KPresentation *presentation, const PageNames &pages)
        : m_presentation(presentation)
        , m_pages(pages)
    {
    }
    void writeApplicationProperties(dml::WriteContext &, drawing::AbstractShape *) override;
    bool isFooterOfItsOwn(const drawing::AbstractShape *) override;
    void writeActions(dml::WriteContext &, drawing::AbstractShape *, IUnknown *runActions) override;
    const drawing::Fill *linkFill(IUnknown *runActions) override;
    IKBlipAtom *bulletPicture(int index) override;
    bool drawPicture(drawing::AbstractShape *, drawing::Fill &picture) override;
    QString slidePart(int number) override { return m_pages.slidePart(number); }
    QString slideAddress(int number) override;
    int slideId(int number, int known) override;
    void keepTableStyle(const objtable::TableStyle &style) override;

    TableStyleList tableStyles;

protected:
    /// False for shapes that fill no place of their layout.
    static bool writePlaceholder(xml::Writer &, const drawing::AbstractShape *);

private:
    void writeAction(dml::WriteContext &, const char *name, IKActionSettingImpl *);
    void writeMedia(dml::WriteContext &, const IKExObjAtom *);
    void writeMediaExtension(dml::WriteContext &, IKExObjAtom *);

    KPresentation *m_presentation;
    const PageNames &m_pages;
};

}
