/*
 * Reads the names of pages and gives designs names that no other master of the presentation bears.
 */
#include "vyn/model/slides/design_names.h"

#include "core/base/strings.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_order.h"

#include <algorithm>

QString pageName(ISlideBase *page)
{
    const WCHAR *name = nullptr;
    return SUCCEEDED(page->getName(&name)) ? toQString(name) : QString();
}

QString designName(IMaster *master)
{
    return pageName(master);
}

bool isDesignNameTaken(const QString &name, IMaster *by)
{
    const std::vector<IMaster *> all = mastersOf(by->getPresentation());
    // The master itself is left out, so it may keep the name it has.
    return std::any_of(all.begin(), all.end(), [&](IMaster *other) { return other != by && designName(other) == name; });
}

HRESULT giveUniqueDesignName(IMaster *master, const QString &wanted)
{
    QString name = wanted;
    // With "Office" and "1_Office" taken, wanting either gives "2_Office": the old number is cut
    // off before the new one is put in front.
    for (int number = 1; isDesignNameTaken(name, master); ++number)
        name = QStringLiteral("%1_%2").arg(number).arg(nameWithoutNumber(wanted));
    return master->setName(wstr(name));
}

QString nameWithoutNumber(const QString &name)
{
    const int separator = name.indexOf(QLatin1Char('_'));
    bool isNumber = false;
    name.left(separator).toUInt(&isNumber);
    // "2024" has no separator and "_Office" nothing before it, so both stay whole.
    return separator > 0 && isNumber ? name.mid(separator + 1) : name;
}
