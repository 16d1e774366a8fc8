#pragma once
// Changes the equations of a text. Callers open the undo step.
#include "core/maths/math_linear.h"
#include "core/maths/math_manager.h"

namespace omath {

/// Files have no room for equations in the words of charts.
bool takesEquations(const drawing::AbstractTextFrame *frame);

class MathEditor {
public:
    /// The frame must have a text.
    explicit MathEditor(drawing::AbstractTextFrame *frame);

    IKOMathMgr *manager() const { return m_manager; }
    Fragment read(const TxBeanGCPRange &range) const;
    /// Exactly this text with these formats. What was there already stays, and carets and selections in it.
    HRESULT replace(const TxBeanGCPRange &range, const Fragment &fragment);
    /// The same for ordinary text.
    static zav::KPropertyBagRef withoutMath(zav::KPropertyBagRef format);
    /// Of the mark of a function, or a character, and of no other one.
    HRESULT setMark(int position, uint32_t property, ZVALUE value);
    /// For characters of an equation at the position, in the size and colour of the text there.
    zav::KPropertyBagRef formatAt(int position) const;

    /// Puts what the line says in place of the selection, which receives where to go on. Outside of an equation it
    /// becomes a new one; inside, what was selected goes to the first empty place. An empty line asks to be typed over, or
    /// makes equations of what is selected.
    HRESULT insert(TxBeanGCPRange &selection, const QString &line);

    /// Called before a character is typed, a paragraph mark at the end of a line: what binds closer than it becomes
    /// structure, and the caret leaves the operands that it ends. True: this used it up, as blanks and "->".
    bool complete(int &caret, QChar typed);
    /// Whether the character may complete anything behind those signs.
    static bool completes(QChar typed, const QString &before);
    /// As many as that needs.
    QString signsBefore(int caret) const;
    /// "Type equation here."
    bool isPrompt(const TxBeanGCPRange &equation) const;
    HRESULT insertPrompt(int position, const zav::KPropertyBagRef &format);
    /// The next empty place, or the next cell of a matrix; -1: there is none.
    int nextGap(int position, bool back) const;

    /// Where a caret can be seen: before a function that hides the argument that it stands in.
    int visiblePlace(int position) const;

    /// One line of text, and back.
    HRESULT Linearize(const TxBeanGCPRange &equation);
    HRESULT BuildUp(const TxBeanGCPRange &equation);
    /// Each equation becomes words that say it in a line, for texts that take none.
    HRESULT writeOut();
    HRESULT setPlace(const TxBeanGCPRange &equation, MathPlace place);
    /// On a line of its own, or in that of the text beside it: line ends and blanks around it follow.
    HRESULT changeMathType(const TxBeanGCPRange &equation, bool isDisplay);
    /// Each line of plain text becomes an equation.
    HRESULT convertSelectionToMath(const TxBeanGCPRange &range);

    /// Changes a property of the function that begins at the position; an empty name of a value removes it.
    HRESULT setStructure(const Node &function, const Structure &structure);
    /// Replaces the function by others of its text.
    HRESULT replaceFunction(const Node &function, const QString &element, const QVector<int> &arguments);

private:
    bool build(int &caret, QChar typed);
    /// "->" becomes one sign.
    bool joinsSigns(int caret, QChar typed);
    /// Behind a sum that was built with one limit only the other one may follow.
    void reopenLimits(int &caret, QChar typed);
    /// The character closes a bracket, or parts its columns, around the functions that the caret stands in.
    bool closesOutside(int caret, QChar typed) const;

    AbstractTextStream *m_stream;
    IKOMathMgr *m_manager;
};

}
