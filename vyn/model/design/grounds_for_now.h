#pragma once
#include <QImage>

#include <vector>

struct ISlideBase;

/// While it lives, nobody changes how masters and layouts look: pages that show the same of them share one picture. All that are
/// painted have a moment together, as those of strangers could take minutes. Within another one, that one counts.
class GroundsForNow {
public:
    static constexpr double Seconds = 3; ///< for what lies on masters and layouts: people's decks take a tenth at most
    static constexpr double ForBackgrounds = 20; ///< a hundred large photos, some hundred others
    GroundsForNow();
    ~GroundsForNow();
    GroundsForNow(const GroundsForNow &) = delete;

private:
    friend QImage paintGround(ISlideBase *page, ISlideBase *followed);
    struct Painted {
        const ISlideBase *followed;
        QImage background, ground;
    };
    QImage paint(ISlideBase *page, ISlideBase *followed);

    std::vector<Painted> m_painted;
    double m_left = Seconds, m_leftForBackgrounds = ForBackgrounds;
};
