#pragma once
// The list of the slide's shapes: their names, whether they are shown, which are selected, their order.
#include "core/app/command/legacy_command.h"
#include "core/base/ptr.h"

#include <QMap>
#include <QSet>
#include <QWidget>

class QLabel;
class QListWidget;
class QToolButton;
class QVBoxLayout;
namespace drawing {
class AbstractShape;
}
namespace oldapi {
enum ZavTriState : int32_t;
}

/// Knows which shapes the list has; the program says it.
class KxTpSelectShapeCommand : public KTriggerCommand {
    Q_OBJECT
public:
    /// A shape's id and its object, which answers IKShape.
    using Entry = QPair<int, zbase::tv_stdptr<IUnknown>>;

    KxTpSelectShapeCommand(QObject *host, QObject *parent);
    QWidget *createExtendedWidget(QWidget *parent) override;

    virtual bool isUsable() { return true; }
    /// Ids from the front shape to the back one; fills the table, too.
    virtual void initShapeIdList(QList<int> &ids) { }
    virtual void put_Visible(int shapeId, oldapi::ZavTriState visible);

    const QMap<int, Entry> &shapes() const { return m_shapes; }
    /// Null for ids that were not listed.
    drawing::AbstractShape *shapeOf(int id) const;
    void rename(int id, const QString &name);
    /// Right behind another member of its group or drawing; -1: in front of all.
    void moveBehind(int id, int other);
    /// How many groups it lies in.
    int depthOf(int id) const;
    /// Members of folded groups aren't listed.
    bool isFolded(int id) const { return m_folded.contains(id); }
    void setFolded(int id, bool folded) { folded ? void(m_folded.insert(id)) : void(m_folded.remove(id)); }
    /// add: keeps what is selected. -1: none.
    virtual void select(int id, bool add);

protected:
    QMap<int, Entry> m_shapes;

private:
    QSet<int> m_folded;
};

class KxTpSelectShape : public QWidget {
    Q_OBJECT
public:
    KxTpSelectShape(KxTpSelectShapeCommand *command, QWidget *parent);
    QVBoxLayout *getWidgetVBoxLayout() const { return m_column; }
    bool isUsable() const { return m_command && m_command->isUsable(); }
    /// Reads the slide again. Rows are made anew only when something in them differs.
    void refresh();

protected:
    bool event(QEvent *event) override;

private:
    struct Row {
        int id;
        QString name;
        bool hidden;
        int depth;
        bool isGroup, isFolded;
        bool operator==(const Row &o) const
        {
            return id == o.id && name == o.name && hidden == o.hidden && depth == o.depth && isGroup == o.isGroup && isFolded == o.isFolded;
        }
    };
    /// The row was dragged in front of another one.
    void drop(int row, int before);
    /// The next row above (-1) or below (1) of the same group or drawing; -1 without one.
    int neighbour(int row, int step) const;
    void moveSelected(int step);
    /// -1 for several or none.
    int selectedRow() const;
    void showAll(bool visible);
    void updateButtons();

    QPointer<KxTpSelectShapeCommand> m_command;
    QVBoxLayout *m_column;
    QLabel *m_label;
    QListWidget *m_list;
    QToolButton *m_up, *m_down;
    QVector<Row> m_rows;
    bool m_filling = false;
};
