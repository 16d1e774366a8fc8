#pragma once
#include <QObject>

/// While it lives, the desktop neither locks nor darkens its displays by itself.
class DisplayAwake : public QObject {
public:
    explicit DisplayAwake(const QString &reason);
    ~DisplayAwake() override;

private:
    uint m_cookie = 0; ///< of the desktop's answer; 0 without one
};
