#pragma once

#include <gtest/gtest.h>
#include <QProcess>
#include <QTemporaryFile>

// The output of a program that reads a PDF, which its arguments call FILE.
inline QString toldOfPdf(const QString& program, const QStringList& arguments, const QByteArray& pdf) {
    QTemporaryFile file;
    EXPECT_TRUE(file.open() && file.write(pdf) == pdf.size() && file.flush());
    QProcess process;
    process.start(program, QStringList{arguments}.replaceInStrings("FILE", file.fileName()));
    EXPECT_TRUE(process.waitForFinished()) << qPrintable(process.errorString());
    return QString::fromUtf8(process.readAllStandardOutput());
}

// The text that can be searched and copied in a PDF, page after page, with single blanks.
// The faces draw two characters with one sign, the apostrophe: the document names the other.
inline QString textInPdf(const QByteArray& pdf) {
    return toldOfPdf("pdftotext", {"-layout", "FILE", "-"}, pdf).simplified().replace(u'ʼ', u'’');
}
