#pragma once
#include <QString>
#include <functional>
#include <random>

class KPresentation;
class VynShapeTree;
struct IKTransactionTool;
struct ISlide;
namespace drawing {
class AbstractShape;
}

/// Works on a presentation as a restless user would: slides, shapes, texts, formats. The same seed does the same, so
/// that a fault can be had again.
class RandomEdits {
public:
    /// The tool must be that of the document.
    RandomEdits(KPresentation *presentation, IKTransactionTool *tool, unsigned seed);

    /// Each edit is one step, undone and redone at once. Answers what went wrong, or an empty text.
    QString run(int count);
    /// Takes all of them back.
    QString undoAll();
    /// The name of the last edit, for messages.
    const char *last() const { return m_last; }

    /// Pages are no longer taken for what was read: saving writes them all from the model.
    static void forgetOrigins(KPresentation *presentation);

private:
    struct Edit;
    static const Edit kEdits[];

    int number(int below) { return below > 0 ? int(m_random() % unsigned(below)) : 0; }
    int slideCount() const;
    ISlide *anySlide();
    VynShapeTree *anyTree();
    drawing::AbstractShape *anyShape();
    drawing::AbstractShape *anyShape(const std::function<bool(drawing::AbstractShape *)> &isWanted);

    bool insertSlide();
    bool deleteSlide();
    bool moveSlide();
    bool hideSlide();
    bool addShape();
    bool deleteShape();
    bool moveShape();
    bool sizeShape();
    bool formatShape();
    bool orderShape();
    bool typeText();
    bool deleteText();
    bool formatText();
    bool linkShape();
    bool comment();
    bool duplicateSlide();
    bool duplicateShape();
    bool groupShapes();
    bool ungroupShapes();
    bool changeTable();
    bool changeChart();
    bool changeDiagram();
    bool chooseLayout();
    bool animate();
    bool paste();

    KPresentation *m_presentation;
    IKTransactionTool *m_tool;
    std::mt19937 m_random;
    int m_steps = 0;
    const char *m_last = "";
};
