#pragma once

#include <QStringList>
#include <QTemporaryDir>

/// The CAM vendor's encryptor and decryptor, two programs that ship enciphered among the resources, at
/// work in a private folder that ends with the object. An instance does its one run when it is made and
/// blocks until then.
class CAM5Tool {
public:
    static QString InstalledTools();

protected:
    CAM5Tool(const QString& name, const QString& toolDir);
    QString WorkFile(const QString& name) const { return m_workDir.filePath(name); }
    /// False when the tool is missing or fails.
    bool Run(const QString& argument) const;

private:
    bool Prepare() const;

    const QString m_toolName;
    const QString m_toolDir;
    QTemporaryDir m_workDir;
};

/// Unpacks a container. Both results are empty when that fails; the files live as long as the object.
class TCAM5Decryptor : CAM5Tool {
public:
    explicit TCAM5Decryptor(const QString& container, const QString& toolDir = InstalledTools());

    QStringList stlFiles;
    QString cam5File;
};

/// Packs a mesh and its job description into a container beside the mesh.
class TCAM5Encryptor : CAM5Tool {
public:
    TCAM5Encryptor(const QString& mesh, const QString& job, const QString& toolDir = InstalledTools());

    QString cam5ZipFile;  ///< empty when there is no new container
};
