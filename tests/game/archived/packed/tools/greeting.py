text = "start from the archive"
