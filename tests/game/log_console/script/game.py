from init import on_command as on_debug_input
