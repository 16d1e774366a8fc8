#pragma once
#include "core/drawing/blip.h"

#include <QObject>

#include <map>
#include <set>
#include <vector>

/// What people should know of the presentation that they work on. Shown above its slides until they put it away.
class KPresentationNotices : public QObject {
    Q_OBJECT
public:
    /// The weightiest first.
    enum Kind { Damaged, Shortened, Taken, Ends, Outdated, Converted, Free, ReadOnly, HasMacros, Nameless, Unlocked, HasLinks, LostSlide, WebPictures, RefusedFonts, FlashObjects, LargePictures };

    /// detail: more about it, for people; may be empty.
    void add(Kind kind, const QString &detail = {});
    void addLargePictures(const QString &size, std::vector<drawing::BlipAtomPtr> pictures);
    const std::vector<drawing::BlipAtomPtr> &largePictures() const { return m_largePictures; }
    void remove(Kind kind);
    const std::map<Kind, QString> &all() const { return m_all; }
    /// People have decided about it, or don't want to hear of it again while the presentation is open.
    void settle(Kind kind);
    bool isSettled(Kind kind) const { return m_settled.count(kind); }
    /// Of what shapes show or showed: undo keeps it when it is gone from them.
    std::set<QString> &addressesOnShapes() { return m_addressesOnShapes; }
    /// Where linked objects lead, as far as people were told.
    std::set<QString> &addressesOfObjects() { return m_addressesOfObjects; }
    /// Those of pictures, films and sounds.
    std::set<QString> &toldAddresses() { return m_toldAddresses; }

Q_SIGNALS:
    void changed();

private:
    std::map<Kind, QString> m_all;
    std::set<Kind> m_settled;
    std::vector<drawing::BlipAtomPtr> m_largePictures;
    std::set<QString> m_addressesOnShapes, m_addressesOfObjects, m_toldAddresses;
};
