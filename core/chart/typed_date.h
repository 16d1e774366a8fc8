#pragma once
class QDate;
class QString;

namespace chart {

/// A day in one of the forms in which people write it; invalid for everything else.
QDate readDate(const QString &text);

}
