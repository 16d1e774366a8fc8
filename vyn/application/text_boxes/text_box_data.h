#pragma once
// Text boxes to begin with: one for each kind, and those that people kept.
#include "core/base/files.h"
#include "core/drawing/text_face.h"

#include <QString>

#include <memory>
#include <vector>

class OpenFreePresentationFileHelper;
class VynShapeTree;
namespace drawing {
class AbstractShape;
}

/// Keeps them as shapes of a presentation that nobody sees, in a file of the user. The first running program alone
/// changes it.
class TextBoxDataMgr {
public:
    /// By kind: title, subtitle and text, then the same for vertical text.
    static constexpr int ThemeTextBoxes = 6, Vertical = 3, MostUserTextBoxes = 99;

    static TextBoxDataMgr &instance();
    explicit TextBoxDataMgr(const QString &file);
    ~TextBoxDataMgr();
    TextBoxDataMgr(const TextBoxDataMgr &) = delete;

    /// Another running program holds the file.
    bool isReadOnly();
    /// Writes the file. All changes below need it.
    HRESULT save();

    drawing::AbstractShape *getThemeTextBox(int kind);
    /// Back to what it was at first.
    HRESULT resetThemeTextBox(int kind);
    /// The kind of a kept one, which begins with its look from now on.
    HRESULT useUserTextBoxAsTheme(int index);

    int userTextBoxCount();
    drawing::AbstractShape *getUserTextBox(int index);
    QString userTextBoxName(int index);
    /// "Custom1" and so on, the first that is free; empty when there are too many.
    QString nextUserTextBoxName();
    /// Keeps the look of a text box or placeholder, without its words. E_INVALIDARG: the name is taken.
    HRESULT addUserTextBoxFromShape(const QString &name, drawing::AbstractShape *shape);
    HRESULT removeUserTextBox(int index);

    /// Onto another page, as part of the caller's step; null when it failed.
    static drawing::AbstractShape *copyTo(VynShapeTree *page, drawing::AbstractShape *box);

private:
    struct Box {
        QString name; ///< empty: for a kind
        int kind = -1;
        bool isBuiltIn = false;
        drawing::AbstractShape *shape = nullptr;
    };
    void load();
    Box makeBuiltIn(int kind);
    Box copyOf(drawing::AbstractShape *shape);
    void replace(int kind, Box box);
    void drop(const Box &box);

    const QString m_file;
    std::unique_ptr<OpenFreePresentationFileHelper> m_store;
    VynShapeTree *m_page = nullptr; ///< its only one
    std::vector<Box> m_theme, m_user;
    FileLock m_lock = NoFileLock;
    bool m_isReadOnly = false;
};

/// Which kind a text box is of, by its type and the way that its text runs.
int textBoxKindOf(const drawing::AbstractShape *box);
