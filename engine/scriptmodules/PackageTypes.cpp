#include "engine/scriptmodules/PackageTypes.h"

#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "engine/package/KivoPackage.h"
#include "engine/package/KpkRawWriter.h"
#include "engine/script/Module.h"

namespace kivo::python {

template <>
inline constexpr bool kAnyThread<package::KivoPackage> = true;
template <>
inline constexpr bool kAnyThread<package::KpkRawWriter> = true;

namespace {

using package::KivoPackage;
using package::KpkRawWriter;

// Archives name their members with '\'.
std::string GetMemberName(const char *path) {
    return framework::ToEnginePath(framework::MakeRelativePath(path).ToString());
}
std::span<const uint8_t> GetBytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t *>(text.data()), text.size()};
}

void OpenPackage(KivoPackage &self, Opt<const char *> path, Opt<bool> /*fromAsset*/) {
    if (!path.value) Raise(PyExc_TypeError, "Invalid arg: need kpk file path!");
    if (self.Open(framework::MakeAbsolutePath(path.value).ToString()) == 0)
        Raise(PyExc_TypeError, "Invalid kpk file %s!", path.value);
}

template <bool (KivoPackage::*read)(const std::string &, package::ByteBuffer &) const>
Ref ReadMember(KivoPackage &self, const char *path) {
    package::ByteBuffer bytes;
    if (!(self.*read)(GetMemberName(path), bytes)) return Ref::Share(Py_None);
    return MakeValue(std::string_view(reinterpret_cast<const char *>(bytes.data()), bytes.size()));
}

constexpr Methods<KivoPackage> kPackageMethods = {
    Method<ReadMember<&KivoPackage::ReadFile>>("get_file",
                                               "get_file(path) -> str or None\n"
                                               "Returns the unpacked contents of a file in the archive, or None if "
                                               "there is no such file. Upper and lower case matter."),
    Method<ReadMember<&KivoPackage::ReadRawFile>>("get_raw_file",
                                                  "get_raw_file(path) -> str or None\n"
                                                  "Returns a file as it is packed, or None if there is no such file."),
};

bool OpenWriter(KpkRawWriter &self, const char *path, Bytes index) {
    framework::Path absolute = framework::MakeAbsolutePath(path);
    return self.Open(framework::MakeRelativePath(absolute).ToString(), GetBytes(index));
}
bool AddMember(KpkRawWriter &self, const char *name, Bytes data) {
    return self.Add(GetMemberName(name), GetBytes(data));
}
Ref GetMemberPlace(KpkRawWriter &self, const char *name) {
    auto found = self.GetInfoFromIndex(GetMemberName(name));
    return found ? MakeTuple(found->offset, found->size) : Ref::Share(Py_None);
}

constexpr Methods<KpkRawWriter> kWriterMethods = {
    Method<OpenWriter>("open", "open(path, indices) -> bool\n"
                               "Begins an archive. The path includes the extension, for example \"b.kpk\". indices is "
                               "the index of the new archive, as a string of bytes."),
    Method<AddMember>("add", "add(file_name, data) -> bool\n"
                             "Adds a packed file. Returns False if its name or its data do not match the index."),
    Method<&KpkRawWriter::Flush>("flush", "flush() -> bool\n"
                                          "Completes the archive, and writes its file."),
    Method<GetMemberPlace>("get_info_from_index",
                           "get_info_from_index(file_name) -> (offset, size) or None\n"
                           "Returns what the index says about a file: its offset, and its packed size in bytes."),
};

} // namespace

void AddPackageTypes(PyObject *module) {
    AddType<KivoPackage>(module, {.name = "package.kpkpackage",
                                  .doc = "kpkpackage(kpk_path, fromAsset = False)\n"
                                         "Reads a .kpk archive. The path has no extension. Raises TypeError if this is "
                                         "not an archive. fromAsset has no effect.",
                                  .methods = kPackageMethods,
                                  .init = Init<OpenPackage>,
                                  .text = "valid",
                                  .isSubclassable = false});
    AddType<KpkRawWriter>(module, {.name = "package.kpkrawwriter",
                                   .doc = "kpkrawwriter()\n"
                                          "Writes a .kpk archive from files that are already packed.",
                                   .methods = kWriterMethods,
                                   .text = "valid",
                                   .isSubclassable = false});
}

} // namespace kivo::python
