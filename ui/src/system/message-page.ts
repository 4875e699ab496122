import '@fontsource-variable/nunito-sans';
