/*
 * Builds an XML description in memory while the meshes it names go straight to disk in the same
 * folder. Callers nest elements with Open and Close, fill them with the Add methods, and call
 * Finish once at the end. A failed mesh is remembered until then, and Finish writes no description
 * after one.
 */
#pragma once

#include <QDir>
#include <QXmlStreamWriter>

#include "foundation/files/WriteFile.h"
#include "stllib/generator/parts.h"

/// Writes elements of a description, and the meshes that it names.
class Library {
public:
    explicit Library(const QDir& folder) : m_folder(folder), m_xml(&m_text) {
        m_xml.setAutoFormatting(true);
        m_xml.writeStartDocument();
    }
    void Open(const char* name) { m_xml.writeStartElement(name); }
    void Close() { m_xml.writeEndElement(); }
    void Add(const char* name, const QString& text) { m_xml.writeTextElement(name, text); }
    // Gives at most six significant digits and no trailing zeros: 2.60 becomes 2.6.
    void Add(const char* name, double value) { Add(name, QString::number(value)); }
    void AddVector(const char* name, double x, double y, double z) {
        Open(name);
        Add("x", x);
        Add("y", y);
        Add("z", z);
        Close();
    }
    void AddLimit(const char* name, double least, double most) {
        Open(name);
        Add("Min", least);
        Add("Max", most);
        Close();
    }
    void AddRange(const char* name, double value, double least, double most, double step) {
        Open(name);
        Add("Value", value);
        Add("MinValue", least);
        Add("MaxValue", most);
        Add("StepValue", step);
        Close();
    }
    void AddMesh(const char* name, const QString& file, const generic::Mesh& mesh) {
        Add(name, file);
        // WriteFile stands before the flag, so that one failure doesn't keep the later meshes from
        // being written.
        m_isWhole = WriteFile(m_folder.filePath(file), stllib::writeStl(mesh)) && m_isWhole;
    }
    /// The description comes last, so that no half library is ever found.
    bool Finish() {
        m_xml.writeEndDocument();
        return m_isWhole && WriteFile(m_folder.filePath("config.xml"), m_text);
    }

private:
    QDir m_folder;
    // The XML writer keeps a pointer to this text, so it must be declared before the writer: it is
    // then built first and destroyed last.
    QByteArray m_text;
    QXmlStreamWriter m_xml;
    bool m_isWhole = true;
};
