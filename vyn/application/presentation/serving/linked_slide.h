#pragma once
#include "core/base/types.h"

#include <QString>

class QImage;
struct IPresentation;

/// The file is there, but not what a link shows of it: a slide, or the cells of a chart.
constexpr HRESULT LinkedPartMissing = HRESULT(0x800401E5);

/// Of the pictures below.
constexpr double LinkedSlideDpi = 192;
/// A slide at half its size, for a file that others get: of linked pictures, it holds those that people chose or hand on. number 0: the first slide.
HRESULT pictureOfSlide(const QString &path, int number, QImage *picture);

/// A slide that other presentations show. What people see there counts, saved or not.
class KVynOleItemObject {
public:
    /// item: the number of the slide; empty for the first one.
    KVynOleItemObject(const QString &path, const QString &item);

    HRESULT GetData(QImage *picture) const;
    /// Brings the slide to the front in another running copy of the program. False when none has that file open.
    bool showElsewhere() const;

private:
    const QString m_path;
    const int m_number;
};
