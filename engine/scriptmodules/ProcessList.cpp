#include "engine/scriptmodules/ProcessList.h"

#include "engine/framework/SystemInfo.h"
#include "engine/game/loop/CallbackEvents.h"
#include "engine/loading/AsyncRecordTask.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/script/Errors.h"
#include "engine/script/PyCallback.h"
#include "engine/script/Services.h"

namespace kivo::python {

namespace {

class GetAllProcessInfoData final : public common::AsyncRecordTask {
public:
    GetAllProcessInfoData() { priority = common::AsyncPriority::Low; }
    void Execute() override {
        sys::MemoryInfo::Instance().GetProcessList(paths_);
        progress_ = 0;
    }
    bool IsFor(const void *object) const override { return object == this; }
    common::SharedString GetName() const override { return "GetAllProcessInfoData"; }

    const std::vector<std::string> &GetPaths() const { return paths_; } // only valid when the task is done

private:
    std::vector<std::string> paths_;
};

class PyGetAllProcessInfoCallBack : public PyCallback {
public:
    PyGetAllProcessInfoCallBack(PyObject *callable, const GetAllProcessInfoData &task)
        : PyCallback(callable, nullptr), task_(task) {}

    void Invoke() const {
        CheckRaised([this] {
            const std::vector<std::string> &paths = task_.GetPaths();
            Ref programs = Checked(PyTuple_New(Py_ssize_t(paths.size())));
            for (size_t i = 0; i < paths.size(); ++i)
                PyTuple_SET_ITEM(programs.Get(), Py_ssize_t(i), MakeTuple(paths[i]).Release());
            PyCallback::Invoke(MakeTuple(programs).Get());
        });
    }

private:
    const GetAllProcessInfoData &task_; // owned by the event
};

} // namespace

void ListProcesses(PyObject *callable) {
    game::IGame &game = Service<game::IGame>::Get();
    Service<game::IAsyncLoader>::Get();
    auto *task = new GetAllProcessInfoData;
    game.RegisterEvent(
        new common::AsyncEvent<PyGetAllProcessInfoCallBack>(*task, PyGetAllProcessInfoCallBack(callable, *task)));
    task->StartLoad();
}

} // namespace kivo::python
