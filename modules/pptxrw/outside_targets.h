#pragma once
// How files spell what lies outside them, and what people and scripts read of that.
#include "core/markup/dml.h"

namespace pptxrw {

struct LinkedPlace {
    QString address, place;
};
inline bool operator==(const LinkedPlace &a, const LinkedPlace &b)
{
    return a.address == b.address && a.place == b.place;
}
/// The action may know a slide within the target.
LinkedPlace linkOfTarget(const QString &target, const QString &action);
QString targetOfLink(const LinkedPlace &);

/// "C:\\Windows\\notepad.exe" for "file:///C:\\Windows\\notepad.exe".
QString programOfTarget(const QString &target);
QString targetOfProgram(const QString &program);

/// Of a link or button: as long as it leads to the same, it is written as it was, for programs that know no other spelling.
void keepTarget(dml::ReadContext &, const QString &target);
QString keptTarget(const dml::WriteContext &);

}
