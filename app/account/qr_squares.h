#pragma once

#include <QByteArray>
#include <QImage>

// The bytes as a QR code (ISO 18004, error correction L): black squares of one pixel on nothing, without an edge.
QImage qrSquares(const QByteArray& bytes);
