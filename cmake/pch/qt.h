#pragma once
#include "core.h"

#include <QColor>
#include <QEvent>
#include <QLabel>
#include <QLayout>
#include <QPainter>
#include <QPushButton>
#include <QWidget>
