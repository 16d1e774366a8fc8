#pragma once
// Which fonts the texts of a presentation have.
#include <QStringList>
#include <functional>
#include <map>
#include <set>

class AbstractModel;
struct IPresentation;
struct ISlideBase;

enum UsedFontPlaces { InTexts, InTextsAndBullets };

/// Tells every font with the characters that it has in a run of text or as a bullet, by its number in the presentation's
/// table of fonts. Masters and notes included.
void visitUsedFonts(IPresentation *presentation, UsedFontPlaces places,
    const std::function<void(int font, const QString &characters)> &visit);

/// Of texts and bullets, by name in the order of the alphabet.
QStringList usedFonts(IPresentation *presentation);
/// Those that make texts look different on this machine, by name.
QStringList missingFonts(IPresentation *presentation);
/// The same for whoever asks after each change: looks only into pages whose texts or design changed.
class MissingFontSearch {
public:
    /// milliseconds: after which it stops, to go on when it is called again; 0 for never.
    QStringList find(IPresentation *presentation, int milliseconds = 0);
    bool isFinished() const { return m_isFinished; }

private:
    struct Page {
        size_t state = 0;
        std::set<int> fonts;
    };
    std::map<int, Page> m_pages; ///< by their ids
    bool m_isFinished = false;
};
/// Of one shape, or of all that lies on the page.
QStringList missingFonts(ISlideBase *page, AbstractModel *shape);
