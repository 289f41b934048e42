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
    Method<ReadMember<&KivoPackage::ReadFile>>("get_file", "get_file(path) -> str or None\n"
                                                           "Returns the contents of a file in the archive."),
    Method<ReadMember<&KivoPackage::ReadRawFile>>("get_raw_file", "get_raw_file(path) -> str or None\n"
                                                                  "Returns a file as it is packed."),
};

bool OpenWriter(KpkRawWriter &self, const char *path, Bytes index) {
    framework::Path absolute = framework::MakeAbsolutePath(path);
    return self.Open(framework::MakeRelativePath(absolute).ToString(), GetBytes(index));
}
bool AddMember(KpkRawWriter &self, const char *name, Bytes data) {
    return self.Add(GetMemberName(name), GetBytes(data));
}
Ref GetMemberPlace(KpkRawWriter &self, const char *name) {
    auto place = self.GetInfoFromIndex(GetMemberName(name));
    return place ? MakeTuple(place->offset, place->size) : Ref::Share(Py_None);
}

constexpr Methods<KpkRawWriter> kWriterMethods = {
    Method<OpenWriter>("open", "open(path, indices) -> bool\n"
                               "Creates the archive."),
    Method<AddMember>("add", "add(file_name, data) -> bool\n"
                             "Adds a packed file."),
    Method<&KpkRawWriter::Flush>("flush", "flush() -> bool\n"
                                          "Writes everything to the disk."),
    Method<GetMemberPlace>("get_info_from_index", "get_info_from_index(file_name) -> (offset, size) or None\n"
                                                  "Returns where a file is in the archive."),
};

} // namespace

void AddPackageTypes(PyObject *module) {
    AddType<KivoPackage>(module, {.name = "package.kpkpackage",
                                  .doc = "kpkpackage(kpk_path, fromAsset = False)",
                                  .methods = kPackageMethods,
                                  .init = Init<OpenPackage>,
                                  .text = "valid",
                                  .isSubclassable = false});
    AddType<KpkRawWriter>(module, {.name = "package.kpkrawwriter",
                                   .doc = "kpkrawwriter()",
                                   .methods = kWriterMethods,
                                   .text = "valid",
                                   .isSubclassable = false});
}

} // namespace kivo::python
