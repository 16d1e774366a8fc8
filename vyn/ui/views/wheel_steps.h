#pragma once

class QWheelEvent;
struct IViewEvent;

/// Slides turn at whole notches, and only after a long way on a touch pad. turned: the way so far, kept by the caller.
void turnSlides(QWheelEvent *event, int *turned, IViewEvent *show);
