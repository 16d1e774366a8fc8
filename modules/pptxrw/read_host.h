#pragma once
#include "core/markup/slide_count.h"
#include "core/markup/slide_ways.h"
#include "vyn/model/slides/slide_versions.h"

#include <QStringList>

#include <map>

class KPresentation;
struct IKActionSettingImpl;
struct IKHyperlink;

namespace pptxrw {

/// The numbers that slides get. Files count further than the document does, so links, sections and shows look here.
class SlideNumbers {
public:
    SlideNumbers() = default;
    SlideNumbers(const opc::Package &package, const QString &mainPart);

    /// For markup that no file holds: parts are named by the slides' own numbers.
    static SlideNumbers inMemory();

    int ofId(unsigned id) const { return m_byPart.value(m_byId.value(id)).first; } ///< 0: no such slide
    /// What a place means that the file only writes down. Its number may be that of a slide that people will add, or have where the page is copied to.
    QString placeWritten(const QString &place, bool isCopied) const;
    int ofPart(const QString &part) const;
    /// The slide has another number here than the file thinks.
    void setPlace(const QString &part, int number, int position) { m_byPart.insert(part, { number, position }); }
    /// "256,3,Slide 3": how links name a slide.
    QString address(const QString &part) const;

private:
    QHash<unsigned, QString> m_byId; ///< the part
    QHash<QString, std::pair<int, int>> m_byPart; ///< number and position
    bool m_isInMemory = false;
};

/// Whoever gets the presentation learns no more of parts that it takes in from another one than people see.
void leaveOutUnseen(opc::Package &from, IKDrawingDataMgr *receiver);

/// What shapes of a presentation have beyond their drawing: placeholders, media, actions, fields.
class ReadHost : public dml::ReadHost, public dml::SlideWays, public dml::SlideCounter {
public:
    ReadHost(KPresentation *presentation, const SlideNumbers &slides)
        : m_presentation(presentation)
        , m_slides(slides)
    {
    }
    void readApplicationProperties(dml::ReadContext &, drawing::AbstractShape *) override;
    void importActions(dml::ReadContext &, drawing::AbstractShape *, zbase::tv_stdptr<IUnknown> &runActions) override;
    int addBulletPicture(IKBlipAtom *) override;
    KPlaceholderFilter *createSlideNumber() override;
    KPlaceholderFilter *createSlideCount() override;
    int slideNumber(const QString &target) override;
    /// Of custom shows, by the ids of the file.
    QHash<int, QString> showNames;
    /// That the page brings into another presentation.
    QStringList macrosAlong;
    /// Of the stranger's presentation that pages come from: what its links say of slides counts there alone. Null for all other files.
    QString guest;
    /// Some of its actions, controls, shows and macros have other names here than in the file.
    bool hasOtherNames = false;
    int placeholders = 0; ///< of the page so far

private:
    /// Of a slide that didn't come along.
    SlideMark markOf(const SlideMark &named) const { return guest.isNull() || named.mark.isEmpty() ? named : markOfGuest(guest, named.number); }
    void importMedia(dml::ReadContext &, drawing::AbstractShape *);
    void importActionList(dml::ReadContext &, IKActionSettingImpl *);
    void readActionDetails(dml::ReadContext &, IKActionSettingImpl *, IKHyperlink *);

    KPresentation *m_presentation;
    const SlideNumbers &m_slides;
    QString m_medium; ///< where the last one lies
};

}
