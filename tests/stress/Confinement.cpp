// Confinement by the kernel's Landlock.
#include "stress/Confinement.h"

#include <fcntl.h>
#include <linux/landlock.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

// Sets up a Landlock ruleset and applies it to the calling thread. The rights a ruleset handles
// are refused unless a rule grants them, so the listed kinds of writing work below the folder,
// executing is refused, and reading, which isn't handled, is unaffected.
bool confineThreadTo(const std::filesystem::path& folder) {
    constexpr __u64 writing = LANDLOCK_ACCESS_FS_WRITE_FILE | LANDLOCK_ACCESS_FS_REMOVE_DIR |
                              LANDLOCK_ACCESS_FS_REMOVE_FILE | LANDLOCK_ACCESS_FS_MAKE_DIR |
                              LANDLOCK_ACCESS_FS_MAKE_REG | LANDLOCK_ACCESS_FS_MAKE_SYM |
                              LANDLOCK_ACCESS_FS_REFER;
    landlock_ruleset_attr forbidden{};
    forbidden.handled_access_fs = writing | LANDLOCK_ACCESS_FS_EXECUTE;
    const landlock_path_beneath_attr allowed{writing, ::open(folder.c_str(), O_PATH | O_CLOEXEC)};
    const auto rules =
        static_cast<int>(::syscall(SYS_landlock_create_ruleset, &forbidden, sizeof(forbidden), 0));
    // Without privileges the kernel demands PR_SET_NO_NEW_PRIVS before the restriction. A folder
    // or ruleset that couldn't be opened is -1 and makes the first call fail.
    const bool isConfined =
        ::syscall(SYS_landlock_add_rule, rules, LANDLOCK_RULE_PATH_BENEATH, &allowed, 0) == 0 &&
        ::prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 &&
        ::syscall(SYS_landlock_restrict_self, rules, 0) == 0;
    ::close(rules);
    ::close(allowed.parent_fd);
    return isConfined;
}
