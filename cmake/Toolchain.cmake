# Compiler settings that every room shares.
# Position-independent code and threads everywhere: some libraries ask for them.
add_compile_options(-Wall -Wextra -Werror -Wno-missing-field-initializers -fno-omit-frame-pointer -fPIC -pthread)
# Which lock guards what: Base/Threads/Guarded.h.
add_compile_options(-Wthread-safety)
# Records make both ways between them and JSON, and not every record needs both.
add_compile_options(-Wno-unneeded-internal-declaration -Wno-unused-function)
# GCC 12's library sorts with a helper that the next standard drops.
add_compile_options(-Wno-deprecated-declarations)

if(CMAKE_BUILD_TYPE STREQUAL Release)
  # What people run stops where a fault in it would be used against them.
  add_compile_options(-D_FORTIFY_SOURCE=2 -fstack-protector-strong -fstack-clash-protection)
  if(CMAKE_SYSTEM_PROCESSOR STREQUAL x86_64)
    add_compile_options(-fcf-protection)
  endif()
  add_link_options(-Wl,-z,relro,-z,now,-z,noexecstack)
endif()

# What a program never calls stays out of it, whatever it was compiled with.
add_compile_options(-ffunction-sections -fdata-sections)
add_link_options(-Wl,--gc-sections)

find_program(CCACHE ccache)
if(CCACHE)
  # Several checkouts share one cache: paths count from the checkout, and the folder a file was compiled in does not matter.
  set(launcher ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
  set(CMAKE_C_COMPILER_LAUNCHER ${launcher})
  set(CMAKE_CXX_COMPILER_LAUNCHER ${launcher})
endif()

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

set(PLIM_SANITIZE "" CACHE STRING "Sanitizers to build with, as -fsanitize names them")
if(PLIM_SANITIZE)
  add_compile_options(-fsanitize=${PLIM_SANITIZE} -fno-sanitize-recover=all)
  add_link_options(-fsanitize=${PLIM_SANITIZE})
endif()
