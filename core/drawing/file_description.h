#pragma once
class QString;

namespace drawing {

class AbstractShape;

/// The name of its file describes a shape until somebody writes what is seen. That may tell whose picture it is, so it stays out of what others get.
void describeByFile(AbstractShape *shape, const QString &name);
bool isDescribedByFile(const AbstractShape &shape);

}
