#pragma once

#include <gtest/gtest.h>
#include <QProcess>
#include <QTemporaryFile>

// What somebody searches and copies in a PDF, page after page, with single blanks.
inline QString textInPdf(const QByteArray& pdf) {
    QTemporaryFile file;
    EXPECT_TRUE(file.open() && file.write(pdf) == pdf.size() && file.flush());
    QProcess program;
    program.start("pdftotext", {"-layout", file.fileName(), "-"});
    EXPECT_TRUE(program.waitForFinished()) << qPrintable(program.errorString());
    return QString::fromUtf8(program.readAllStandardOutput()).simplified();
}
