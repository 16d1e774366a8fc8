#pragma once
#include "core/store/atom_vector.h"

struct IPresentation;

/// A named group of slides that follow each other. Knows them by slide number.
struct ISection : IUnknown {
    virtual int getSlideCount() = 0;
    /// Index -1 appends.
    virtual HRESULT insertSlide(int slideNumber, int index) = 0;
    virtual HRESULT removeSlideAt(int index) = 0;
    /// 0 outside the list.
    virtual int getSlideAt(int index) = 0;
    virtual HRESULT setName(const WCHAR *name) = 0;
    virtual const WCHAR *getName() = 0;
    virtual HRESULT setIdentifier(const WCHAR *identifier) = 0;
    virtual const WCHAR *getIdentifier() = 0;
    virtual bool containsSlide(int slideNumber) = 0;
    virtual HRESULT removeSlide(int slideNumber) = 0;
    virtual HRESULT clearSlides() = 0;
};
Z_NAMED_IID(ISection)

struct ISections : IUnknown {
    virtual int getCount() = 0;
    /// A section that is not in the list yet.
    virtual HRESULT createSection(ISection **out) = 0;
    /// Index -1 appends.
    virtual HRESULT insertSection(ISection *section, int index) = 0;
    /// Borrowed; null outside the list.
    virtual ISection *getSection(int index) = 0;
    /// The slides go, or join the section before.
    virtual HRESULT removeSection(int index, bool deleteSlides) = 0;
    virtual HRESULT clear() = 0;
    /// To the position that it has once it is taken out.
    virtual HRESULT moveSection(int from, int to) = 0;
    virtual int findSectionOfSlide(int slideNumber) = 0;
};
Z_IID(ISections, "6A444BDD-7B60-4414-8DA2-C2FFE29C3C4D")

/// Sections hold slides that follow each other. Where a file says otherwise, as few slides as possible change their section.
/// places: what it says for each slide, -1 for none.
std::vector<int> sectionsInOrder(std::vector<int> places);

class KSection : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public ISection {
    Z_MAP_BEGIN(KSection)
    Z_ITEM(IKAtomData)
    Z_ITEM(ISection)
    Z_MAP_END
public:
    KSection();
    HRESULT initAtom();

    int getSlideCount() override { return slides()->count(); }
    HRESULT insertSlide(int slideNumber, int index) override;
    HRESULT removeSlideAt(int index) override;
    int getSlideAt(int index) override;
    HRESULT setName(const WCHAR *name) override;
    const WCHAR *getName() override { return textProperty(Name); }
    HRESULT setIdentifier(const WCHAR *identifier) override;
    const WCHAR *getIdentifier() override { return textProperty(Identifier); }
    bool containsSlide(int slideNumber) override { return indexOf(slideNumber) >= 0; }
    HRESULT removeSlide(int slideNumber) override;
    HRESULT clearSlides() override;

private:
    enum Property { Identifier, Name, Slides };
    using Numbers = DlVector<int>;
    Numbers *slides() const { return objectProperty<Numbers>(Slides); }
    int indexOf(int slideNumber) const;
};

class KSections : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public ISections {
    Z_MAP_BEGIN(KSections)
    Z_ITEM(IKAtomData)
    Z_ITEM(ISections)
    Z_MAP_END
public:
    /// The presentation owns the record.
    explicit KSections(IPresentation *owner);
    HRESULT initAtom();

    int getCount() override { return sections()->count(); }
    HRESULT createSection(ISection **out) override;
    HRESULT insertSection(ISection *section, int index) override;
    ISection *getSection(int index) override { return sections()->at(index); }
    HRESULT removeSection(int index, bool deleteSlides) override;
    HRESULT clear() override;
    HRESULT moveSection(int from, int to) override;
    int findSectionOfSlide(int slideNumber) override;

private:
    using Sections = DlAtomVector<ISection>;
    Sections *sections() const { return objectProperty<Sections>(0); }
    void removeSlides(ISection *section);

    IPresentation *m_owner;
};

/// An empty list that refuses every change, for documents without sections. One for the process, not counted.
ISections *fakeSections();
