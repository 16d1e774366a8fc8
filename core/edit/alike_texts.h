#pragma once
#include <QList>

#include <functional>
#include <vector>

class AbstractRootModel;
class TextTarget;

namespace drawing {

class AbstractShape;
class AbstractTextFrame;

/// A content whose texts take long to find. Found by dynamic_cast.
class IAlikeContent {
public:
    /// Nobody could tell them apart. False where that isn't sure.
    virtual bool hasTextsLike(const IAlikeContent &other) const = 0;

protected:
    ~IAlikeContent() = default;
};

/// Buttons show what selected texts have in common: of thousands that look alike, one tells them all.
class AlikeTexts {
public:
    using Texts = std::vector<AbstractTextFrame *>;
    /// selected: anything that tells which texts are meant. They are sought once, until that or the document changes.
    TextTarget oneOfEach(const std::vector<const void *> &selected, const AbstractRootModel *document, const std::function<Texts()> &find);
    TextTarget oneOfEach(const QList<AbstractShape *> &shapes);

private:
    std::vector<const void *> m_selected;
    Texts m_kept;
    unsigned m_changeNumber = 0;
};

}
