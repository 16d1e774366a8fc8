/*
 * Shows a provider's picture as the splash screen; it is asked once, during construction, so a
 * temporary provider will do.
 */
#pragma once
#include <QSplashScreen>

/// What a splash screen shows.
class KxSplashScreenDataProvider_2019 {
public:
    virtual ~KxSplashScreenDataProvider_2019() = default;
    virtual QPixmap picture() const;
};

class KSplashScreen : public QSplashScreen {
    Q_OBJECT
public:
    explicit KSplashScreen(const KxSplashScreenDataProvider_2019 &provider = {}, bool = true)
        : QSplashScreen(provider.picture())
    {
    }
};
