#pragma once
// Copied things as a presentation that nobody sees.
#include "core/base/ptr.h"
#include "vyn/model/document/presentation.h"

#include <QByteArray>

class UnpackedCopy {
public:
    explicit UnpackedCopy(const QByteArray &package);
    ~UnpackedCopy();
    UnpackedCopy(const UnpackedCopy &) = delete;
    UnpackedCopy &operator=(const UnpackedCopy &) = delete;

    KPresentation *get() const { return m_presentation.get(); }
    /// Null when nothing could be read. Copied shapes lie on it.
    ISlide *slide() const;

private:
    zbase::tv_stdptr<KPresentation> m_presentation;
    bool m_isRead = false;
};
